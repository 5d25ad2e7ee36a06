import { expect, test, vi } from 'vitest'
import type { PagePoint } from '@/core/geometry/points'
import { quadEdges, rectToQuad } from '@/core/geometry/quads'
import { makeRect } from '@/core/geometry/rectangles'
import { getState } from '@/core/store/access'
import { getTextSelect } from '@/documents/store/viewer-state'
import { setCachedPageText } from '../../pages/rasters/page-text'
import { selectWordAt } from './text-menu-commands'

const PAGE = { documentId: 'doc', pageId: 'page', page: 1 }
const piece = (text: string, left: number, width = 10) => {
  const quad = rectToQuad(makeRect(left, 0, left + width, 10))
  return { ...quad, segments: quadEdges(quad), text, lineIndex: 0, level: 0 }
}

test('the word under the pointer is selected as long as its menu is open, so the next menu means another one', async () => {
  const rects = [piece('a', 0), piece(' ', 10), piece('b', 20)]
  setCachedPageText(PAGE.pageId, { rects, lines: [{ ...piece('a b\n', 0, 30), startIndex: 0, endIndex: 2 }] })
  for (const [x, word] of [
    [5, 'a'],
    [25, 'b'],
  ] as const) {
    const close = selectWordAt(PAGE, { x, y: 5 } as PagePoint)
    await vi.waitFor(() => expect(getTextSelect(getState())).toMatchObject({ page: [{ text: word }] }))
    close()
    expect(getTextSelect(getState())).toBeNull()
  }
})
