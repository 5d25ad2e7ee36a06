import { newId } from '@/core/values/ids'
import type { Caller } from './test-server'

export const ONE_PAGE = `%PDF-1.7
1 0 obj<</Type/Catalog/Pages 2 0 R>>endobj
2 0 obj<</Type/Pages/Count 1/Kids[3 0 R]/MediaBox[0 0 600 800]>>endobj
3 0 obj<</Type/Page/Parent 2 0 R>>endobj
trailer<</Root 1 0 R>>
%%EOF`

function fileForm() {
  const form = new FormData()
  form.set('file', new Blob([ONE_PAGE]), 'a.pdf')
  return form
}

export const pageOf = (resourceId: string, index = 0) => ({
  id: newId(),
  index,
  resourceId,
  resourcePageNo: 1,
  cropBounds: [0, 800, 600, 0],
  rotation: 0,
})

export async function upload(person: Caller, name = 'Plan') {
  const id = newId()
  await person('POST', `/api/v1/resources/${id}`, fileForm())
  const page = pageOf(id)
  const document = { id, name, resourceId: id, pages: [page] }
  const { status } = await person('POST', '/api/v2/documents', document)
  if (status !== 200) throw new Error(`The document was refused: ${status}`)
  return { id, page: page.id, document }
}

/** Sends one command, and returns its result. */
export async function post(
  person: Caller,
  { id, page }: { id: string; page: string },
  commandType: string,
  annotation: { annotationId: string },
  more: object = {},
) {
  const command = {
    id: newId(),
    commandType,
    page: 1,
    annotId: annotation.annotationId,
    userId: '',
    annotation,
    ...more,
  }
  const address = `/api/v1/documents/${id}/data/${page}/annotations?apv=2`
  const { status, body } = await person('POST', address, { commands: [command], resources: [] })
  return status === 200 ? body[0] : status
}

/** Makes a link, and returns its token. */
export async function share(person: Caller, documentId: string, role: string, allowAnonymous = false): Promise<string> {
  const { body } = await person('POST', `/api/v1/documents/${documentId}/links/${role}`, { allowAnonymous })
  return /links\/([^/]+)\/consume$/.exec(body.link)?.[1] ?? ''
}
