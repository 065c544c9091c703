#pragma once

// Starts the form toolkit with every control and form that the program's forms name, and its look.
void StartToolkit();
