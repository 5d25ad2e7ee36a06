import { expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { normalizeAnnotation } from '@/annotations/records'
import { CanvasContextMenuRoot } from '@/canvas/interaction/context-menu/canvas-context-menu'
import { DocumentViewer } from '@/canvas/viewer/document-viewer'
import { rectToPath } from '@/core/geometry/path-commands'
import { makeRect } from '@/core/geometry/rectangles'
import { getState } from '@/core/store/access'
import { setWholeState } from '@/core/store/store'
import { makePageKey, withBookDocumentId } from '@/core/values/document-keys'
import { getPageAnnotationMap, setPageAnnotations } from '@/documents/annotations/collection'
import { setPageSelection } from '@/documents/annotations/selection'
import { keepFile } from '@/documents/opening/sample-document'
import { addDocument } from '@/documents/store/documents-slice'
import { getPageAtIndex } from '@/documents/store/pages-slice'
import { addActiveTab } from '@/documents/store/tabs'
import { answerRequests } from '@/services/fake-server'
import { mount } from '@/ui/kit/mount'
import { SelectionMenu } from './menu/selection-menu'
import { SelectionDataProvider } from './selection-data'

vi.hoisted(() => Object.assign(globalThis, { customEnv: { apiUrl: 'https://api.test/v1' } }))
vi.mock(import('@/services/endpoints'), async (load) => {
  const { apiRoot, ...others } = await load()
  const { defineRoute } = await import('@/core/navigation/routes')
  const projectUsersPath = defineRoute('projects/:projectId/users', apiRoot) as never
  return { apiRoot, ...others, projectUsersPath }
})

/** Opens a revision, and gives its page. */
async function open(rev: number) {
  const documentKey = withBookDocumentId({ projectId: 'p', kind: 'drawing', bookId: 'b', rev })
  const { documentId } = documentKey
  addDocument({ id: documentId, title: 'Plan' })
  addActiveTab({ id: documentId, documentId })
  mount(
    <CanvasContextMenuRoot>
      <SelectionDataProvider documentKey={documentKey} canMarkup>
        <div style={{ width: 900, height: 700 }}>
          <DocumentViewer documentKey={documentKey}>
            <SelectionMenu />
          </DocumentViewer>
        </div>
      </SelectionDataProvider>
    </CanvasContextMenuRoot>,
  )
  return vi.waitFor(() => {
    const found = getPageAtIndex(documentId, 0)(getState())
    expect(found?.dimensions).toBeDefined()
    return makePageKey({ pageId: found?.id ?? '', documentKey })
  })
}

test('a project’s drawing names its people, and its markups go along to the latest revision', async () => {
  answerRequests((request) =>
    request.startsWith('GET projects/p/users')
      ? [{ id: 'eve', firstName: 'Eve', lastName: 'Lee', role: 'Member' }]
      : null,
  )
  await page.viewport(900, 700)
  for (const rev of [1, 3]) await keepFile(`p/drawing/b/${rev}`, [{}])
  setWholeState({ ...getState(), books: { b: { bookId: 'b', role: 'owner', currentRevisionNumber: 3 } } })
  const old = await open(1)
  const geometry = rectToPath(makeRect(50, 50, 100, 100))
  const square = normalizeAnnotation({ type: 'rectangle', id: 'square', userId: 'eve', geometry })
  setWholeState(setPageSelection(setPageAnnotations(getState(), old, { square }), old, ['square']))

  await expect.element(page.getByRole('button', { name: 'Details' })).toHaveTextContent('Eve Lee')
  await page.getByRole('button', { name: 'Reuse on latest revision' }).click()
  await vi.waitFor(() => expect(Object.keys(getState().messages.collection)).toHaveLength(1))
  const latest = await open(3)
  const [copy] = Object.values(getPageAnnotationMap(getState(), latest) ?? {})
  expect(copy).toMatchObject({ type: 'rectangle', geometry })
})
