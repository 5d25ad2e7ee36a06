import { expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { normalizeAnnotation } from '@/annotations/records'
import { setCurrentTool } from '@/canvas/toolbox/current-tool'
import { makeRect } from '@/core/geometry/rectangles'
import { dispatch, getState } from '@/core/store/access'
import { setWholeState } from '@/core/store/store'
import { uiSet } from '@/core/store/ui-state'
import { type DocumentKey, makePageKey } from '@/core/values/document-keys'
import { getPageAnnotationMap, setPageAnnotations } from '@/documents/annotations/collection'
import { setPageSelection } from '@/documents/annotations/selection'
import { getDocumentPageIds } from '@/documents/store/pages-slice'
import { nextFrame } from '@/ui/kit/mount'
import { realInput } from '@/ui/kit/real-input'
import { PageContent } from '../../page-content/page-content'
import { openBesidePages } from '../../sample-screen'
import { SelectionDataProvider } from '../selection-data'
import { SelectionMenu } from './selection-menu'

test('a text is deleted while it is written, though its frame loses a line as soon as the bar is pressed', async () => {
  dispatch(setCurrentTool('select'))
  const draw = (documentKey: DocumentKey) => (
    <SelectionDataProvider documentKey={documentKey} canMarkup>
      <SelectionMenu />
    </SelectionDataProvider>
  )
  const { documentKey } = await openBesidePages([{}], draw, undefined, PageContent)
  const [pageId = ''] = getDocumentPageIds(documentKey)(getState())
  const pageKey = makePageKey({ pageId, documentKey })
  const text = normalizeAnnotation({
    id: 'text',
    type: 'text',
    userId: 'guest',
    content: 'Self-closing door',
    strokeWidth: 16,
    bounds: makeRect(100, 250, 160, 290),
  })
  setWholeState(setPageSelection(setPageAnnotations(getState(), pageKey, { text }), pageKey, ['text']))
  await expect.poll(() => document.querySelector('[data-playground]')).not.toBeNull()
  uiSet('canvasEditTextAnnotation', 'text')
  await vi.waitFor(() => expect(document.activeElement).toBeInstanceOf(HTMLTextAreaElement))

  const button = page.getByRole('toolbar', { name: 'Selection' }).getByRole('button', { name: 'Delete' })
  await button.hover()
  const { left, right, bottom } = button.element().getBoundingClientRect()
  const at = [(left + right) / 2, bottom - 4] as const
  await realInput.mouse('down', at)
  await vi.waitFor(() => expect(document.querySelector('textarea')).toBeNull())
  for (let frame = 0; frame < 3; frame++) await nextFrame()
  await realInput.mouse('up', at)
  await vi.waitFor(() => expect(getPageAnnotationMap(getState(), pageKey)?.text).toBeUndefined())
})
