import { documentPath, documentUriPath } from './endpoints'
import { httpGet } from './http-client'

/** Where the file of a document can be downloaded for a while. */
export const fetchDocumentUri = httpGet<{ uri?: string }>(documentUriPath)
/** The document with its pages, as the server keeps it. */
export const fetchDocument = httpGet<{ document?: { apv?: number | null } }>(documentPath)
