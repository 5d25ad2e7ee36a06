import { beforeAll, describe, expect, it } from 'vitest'
import { EngineDocument } from '@/engine/document'
import { loadNodeEngine } from '@/engine/node-engine'
import { samplePdf } from '@/engine/sample-pdf'
import { toEngineDocument } from './documents'
import * as pages from './pages'

beforeAll(loadNodeEngine)

/** Pages that are told apart by their width. */
const withWidths = (...widths: number[]) =>
  EngineDocument.open(samplePdf(widths.map((width) => ({ entries: `/MediaBox[0 0 ${width} 10]` }))))
const widths = (document: EngineDocument) => document.pages.map((page) => page.mediaBox.right)

describe('page operations', () => {
  it('exchange, turn, copy, add and remove pages', async () => {
    const document = await withWidths(1, 2, 3, 4, 5)
    pages.exchangePages(document, 4, 1)
    expect(widths(document)).toEqual([1, 5, 3, 4, 2])
    pages.movePage(document, 0, 3)
    expect(widths(document)).toEqual([5, 3, 4, 1, 2])
    pages.movePage(document, 3, 0)
    pages.duplicatePage(document, 1)
    pages.deletePage(document, 0)
    expect(widths(document)).toEqual([5, 5, 3, 4, 2])
    pages.rotatePage(document, 0, -1)
    expect(document.pages.map((page) => page.rotation)).toEqual([270, 0, 0, 0, 0])
    pages.addNewPage(document, -1, { pageSize: { width: 9, height: 9 }, color: '#ffffff' })
    expect(document.page(0).content.length).toBe(0)
    expect(pages.filterDocumentPages(document, [0, 3])).toEqual([5, 4, 2, 1])
    expect(widths(document)).toEqual([9, 3])
    expect(() => pages.deletePage(document, 2)).toThrow('No page 2')
  })

  it('answer where a copied page stands', async () => {
    const source = await withWidths(9)
    const target = await withWidths(1, 2, 3)
    expect(pages.duplicateDocumentPage(source, 0, target)).toBe(3)
    expect(pages.duplicateDocumentPage(source, 0, target, 0)).toBe(1)
    expect(widths(target)).toEqual([1, 9, 2, 3, 9])
  })

  it('export a page with its crop, rotation and colour', async () => {
    const source = await withWidths(100)
    source.page(0).rotation = 90
    const target = await EngineDocument.create()
    const cropBox = { left: 10, bottom: 2, right: 50, top: 8 }
    const ownCrop = { left: 1, bottom: 1, right: 99, top: 9 }
    source.page(0).cropBox = ownCrop
    await pages.exportDocumentPage(target, source, 0, 90, { cropBox: ownCrop })
    expect([target.page(0).cropBox, target.page(0).mediaBox]).toEqual([ownCrop, source.page(0).mediaBox])
    target.removePage(0)
    await pages.exportDocumentPage(target, source, 0, 90, { cropBox, extendedBackground: { color: '#ff0000' } })
    const page = target.page(0)
    expect([page.rotation, page.cropBox, page.mediaBox]).toEqual([90, cropBox, cropBox])
    expect(new TextDecoder().decode(page.content)).toContain('1 0 0 rg')
    expect(source.page(0).mediaBox.right).toBe(100)
    const alone = toEngineDocument(await pages.createDocumentFromPage(target, 0))
    expect(alone.pageCount).toBe(1)
  })
})

it('lists the annotations of a page; those without a name keep what they were called when pages change', async () => {
  const square =
    "<</Type/Annot/Subtype/Square/Rect[30 40 10 20]/F 130/CreationDate(D:20240506090809+02'00')/Contents(hi)>>"
  const document = await EngineDocument.open(
    samplePdf([{ entries: '/Annots[1000 0 R]' }, { entries: '/Annots[1001 0 R]' }], {
      objects: { 1000: square, 1001: square },
    }),
  )
  const namesOn = async (page: number) =>
    Object.values(await pages.getPageAnnotations(document, page)).map(({ referenceId }) => referenceId)
  const [names, next] = [await namesOn(0), await namesOn(1)]
  expect(names).not.toEqual(next)
  pages.exchangePages(document, 0, 1)
  expect([await namesOn(1), await namesOn(0)]).toEqual([names, next])
  pages.deletePage(document, 0)
  const [record] = Object.values(await pages.getPageAnnotations(document, 0))
  expect(record).toMatchObject({
    referenceId: names[0],
    referenceBounds: { left: 10, top: 20, right: 30, bottom: 40 },
    created: '2024-05-06T07:08:09.000Z',
    content: 'hi',
    isHidden: true,
    isLocked: true,
    pageNumber: 1,
  })
})
