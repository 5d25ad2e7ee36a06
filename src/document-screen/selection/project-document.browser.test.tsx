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
import { setDocument } from '@/documents/store/documents-slice'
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

const revision = (rev: number) => withBookDocumentId({ projectId: 'p', kind: 'drawing', bookId: 'b', rev })

test('a project’s drawing names its people, and its markups go along to the latest revision', async () => {
  answerRequests((request) =>
    request.startsWith('GET projects/p/users')
      ? [{ id: 'eve', firstName: 'Eve', lastName: 'Lee', role: 'Member' }]
      : null,
  )
  await page.viewport(900, 700)
  const [old, latest] = [revision(1), revision(3)]
  for (const { documentId } of [old, latest]) await keepFile(documentId, [{}])
  setDocument({ id: old.documentId, title: 'Plan' })
  addActiveTab({ id: old.documentId, documentId: old.documentId })
  setWholeState({ ...getState(), books: { b: { bookId: 'b', role: 'owner', currentRevisionNumber: 3 } } })
  mount(
    <CanvasContextMenuRoot>
      <SelectionDataProvider documentKey={old} canMarkup>
        <div style={{ width: 900, height: 700 }}>
          <DocumentViewer documentKey={old}>
            <SelectionMenu />
          </DocumentViewer>
        </div>
      </SelectionDataProvider>
    </CanvasContextMenuRoot>,
  )
  const shown = await vi.waitFor(() => {
    const found = getPageAtIndex(old.documentId, 0)(getState())
    expect(found?.dimensions).toBeDefined()
    return makePageKey({ pageId: found?.id ?? '', documentKey: old })
  })
  const geometry = rectToPath(makeRect(50, 50, 100, 100))
  const square = normalizeAnnotation({ type: 'rectangle', id: 'square', userId: 'eve', geometry })
  setWholeState(setPageSelection(setPageAnnotations(getState(), shown, { square }), shown, ['square']))

  await expect.element(page.getByRole('button', { name: 'Details' })).toHaveTextContent('Eve Lee')
  await page.getByRole('button', { name: 'Reuse on latest revision' }).click()
  const copies = () =>
    Object.values(
      getPageAnnotationMap(getState(), makePageKey({ pageId: `${latest.documentId}/0`, documentKey: latest })) ?? {},
    )
  await vi.waitFor(() => expect(copies()).toMatchObject([{ type: 'rectangle', geometry }]))
})
