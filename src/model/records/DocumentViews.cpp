/*
 * Hands out the installed views, or one shared default without any.
 */
#include "model/records/DocumentViews.h"

static DocumentViews* gViews;

DocumentViews& GetDocumentViews() {
    static DocumentViews none;
    return gViews ? *gViews : none;
}

void SetDocumentViews(DocumentViews* views) { gViews = views; }
