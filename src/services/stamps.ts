import { stampPath, stampsPath } from './endpoints'
import { httpDelete, httpGet, httpPostBodyOnly } from './http-client'

/** A stamp as the server keeps it, with its markup in the server's form */
export interface ApiStamp<Annotation = unknown> {
  readonly id: string
  readonly annotation: Annotation
}

/** The stamps that the signed-in user has saved */
export const stampsService = {
  /** The oldest first */
  list: httpGet<{ readonly stamps?: readonly ApiStamp[] | null } | null>(stampsPath),
  /** Answers with the id under which the stamp is kept. */
  create: httpPostBodyOnly<{ readonly id: string }, ApiStamp>(stampsPath),
  delete: httpDelete(stampPath),
}
