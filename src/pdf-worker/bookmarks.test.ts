import { beforeAll, expect, test } from 'vitest'
import { EngineDocument } from '@/engine/document'
import { loadNodeEngine } from '@/engine/node-engine'
import { samplePdf } from '@/engine/sample-pdf'
import { applyBookmarksToDocument, getDocumentBookmarks } from './bookmarks'
import type { EngineBookmarkEntry } from './contract'

beforeAll(loadNodeEngine)

const entry = (id: string, rest: Partial<EngineBookmarkEntry> = {}): EngineBookmarkEntry => ({
  id,
  title: `Title ${id}`,
  pageIndex: 0,
  fitMode: 'full',
  ...rest,
})

test('writes a tree of bookmarks and reads it from the file again', async () => {
  const document = await EngineDocument.open(samplePdf([{}, {}]))
  const modes = [
    entry('A', { fitMode: 'zoom', left: 10, top: 20, scale: 1.5 }),
    entry('B', { fitMode: 'zoom', left: 10, top: 20 }),
    entry('C', { fitMode: 'rectangle', left: 1, bottom: 2, right: 3, top: 4 }),
    entry('D', { fitMode: 'widthBox', top: 7 }),
    entry('E', { fitMode: 'height', left: 7 }),
    entry('F', { fitMode: 'box' }),
    entry('G', { fitMode: 'all' }),
  ]
  applyBookmarksToDocument(document, {
    null: [...modes, entry('gone', { pageIndex: 2 }), entry('last', { pageIndex: 1 })],
    A: [entry('A1'), entry('A2')],
    A2: [entry('A')],
    gone: [entry('lost')],
  })
  const again = await EngineDocument.open(document.save())
  const bookmarks = getDocumentBookmarks(again)
  expect(bookmarks.map(({ title }) => title.slice(6)).join(' ')).toBe('A A1 A2 B C D E F G last')
  expect(bookmarks.map(({ index }) => index)).toEqual(bookmarks.map((_, index) => index))
  expect(bookmarks[2]?.parent).toBe(bookmarks[0]?.id)
  expect(bookmarks.at(-1)).toMatchObject({ parent: null, pageNumber: 2, fitMode: 'full' })
  const placesOf = ({ fitMode, left, top, right, bottom, scale }: (typeof bookmarks)[number]) =>
    JSON.stringify([fitMode, { left, top, right, bottom, scale }])
  expect(bookmarks.filter(({ parent }) => !parent).map(placesOf)).toEqual([
    '["zoom",{"left":10,"top":20,"scale":1.5}]',
    '["zoom",{"left":10,"top":20,"scale":0}]',
    '["rectangle",{"left":1,"top":4,"right":3,"bottom":2}]',
    '["widthBox",{"top":7}]',
    '["height",{"left":7}]',
    '["box",{}]',
    '["full",{}]',
    '["full",{}]',
  ])
})

test('leaves bookmarks as the file has them, but for what was changed', async () => {
  const document = await EngineDocument.open(
    samplePdf([{}, {}], {
      catalog: '/Outlines 1000 0 R',
      objects: {
        1000: '<</First 1001 0 R/Last 1003 0 R/Count 2>>',
        1001: '<</Title(Folded)/C[1 0 0]/F 2/Dest[100000 0 R/Fit]/First 1002 0 R/Last 1002 0 R/Count -1/Next 1003 0 R>>',
        1002: '<</Title(Inner)/Dest[100002 0 R/XYZ 1 2 0]>>',
        1003: '<</Title(Web)/A<</S/URI/URI(https://example.org)>>>>',
      },
    }),
  )
  const [folded, inner, web] = getDocumentBookmarks(document).map((bookmark) => ({
    ...bookmark,
    pageIndex: bookmark.pageNumber - 1,
  }))
  if (!folded || !inner || !web) throw new Error('Three bookmarks')
  applyBookmarksToDocument(document, { null: [web, folded, entry('new')], [folded.id]: [inner] })
  const outline = document.objects.catalog.dictionary('Outlines')
  expect(outline?.number('Count')).toBe(3)
  const first = outline?.dictionary('First')
  expect([first?.has('Dest'), first?.dictionary('A')?.text('URI')]).toEqual([false, 'https://example.org'])
  const second = first?.dictionary('Next')
  expect([second?.number('Count'), second?.numbers('C'), second?.number('F')]).toEqual([-1, [1, 0, 0], 2])
})

test('reads bookmarks that lead nowhere, or that run in a circle', async () => {
  const document = await EngineDocument.open(
    samplePdf([{}, {}], {
      catalog: '/Outlines 1000 0 R/Dests<</Part#202[100002 0 R/XYZ null 30 0]>>',
      objects: {
        1000: '<</First 1001 0 R>>',
        1001: '<</Title(A)/Next 1002 0 R>>',
        1002: '<</Title(B)/A<</S/GoTo/D/Part#202>>/Next 1001 0 R>>',
      },
    }),
  )
  expect(getDocumentBookmarks(document)).toMatchObject([
    { title: 'A', pageNumber: 1, fitMode: 'full' },
    { title: 'B', pageNumber: 2, fitMode: 'zoom', top: 30, scale: 0 },
  ])
})
