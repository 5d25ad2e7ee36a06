import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { METRIC_IDENTITY } from '@/annotations/measurement/scales'
import { pageDimensionsFromCrop } from '@/annotations/page-dimensions'
import {
  type AnnotationDraft,
  type AnnotationRecord,
  normalizeAnnotation,
  type ReferenceAnnotation,
} from '@/annotations/records'
import { TOOL_CATALOGUE } from '@/annotations/tool-catalogue'
import type { Matrix2D } from '@/core/geometry/matrices'
import { parseSvgPath } from '@/core/geometry/path-commands'
import { setWholeState, store } from '@/core/store/store'
import { setAnnotation, setChangeset, setPageAnnotations } from '@/documents/annotations/collection'
import { HIGHLIGHT_HOVER, setPageSelection } from '@/documents/annotations/selection'
import { setPageScales } from '@/documents/store/page-scales'
import { mount, nextFrame } from '@/ui/kit/mount'
import { tellPictureShown } from '../pages/pdf-page/file-markups'
import { setCurrentTool } from '../toolbox/current-tool'
import { ScreenPixelContext, widenThinLines } from '../viewport/thin-lines'
import { ListBase } from './annotation'
import { AnnotationRenderer } from './annotation-renderer'
import { Path } from './shapes'
import { moveLayer } from './transform-preview'

const SQUARE = parseSvgPath('M0 0L0 100L100 100L100 0Z')

const make = (draft: AnnotationDraft): AnnotationRecord =>
  normalizeAnnotation({ stroke: '#ff0000', fill: '#00ff00', strokeWidth: 4, geometry: SQUARE, ...draft })

const draw = (annotation: AnnotationRecord, props = {}) => {
  mount(
    <svg aria-hidden="true">
      <AnnotationRenderer annotation={annotation} {...props} />
    </svg>,
  )
  return document.body.lastElementChild ?? document.body
}

describe('AnnotationRenderer', () => {
  it.each<[string, AnnotationDraft, number[], string?]>([
    ['a line', { type: 'line', strokeWidth: 2 }, [2, 5, 4, 2]],
    ['a dashed one', { type: 'line', strokeWidth: 2, strokeStyle: [3, 1] }, [2, 5, 4, 2], '6, 2; 15, 5; 12, 4; 6, 2'],
    ['the border of a text', { type: 'text', tertiaryColor: '#ff0000', tertiarySize: 1 }, [1, 5, 4, 1]],
    ['a shape without a line', { type: 'rectangle', strokeWidth: 0 }, [0, 0, 0, 0]],
    [
      'what the outline of a thin pen lacks',
      { type: 'ink', strokeOpacity: 0, strokeWidth: 0, fillOpacity: 1, geometry: parseSvgPath('M0 0V2H1e6V0Z') },
      [0, 3, 2, 0],
    ],
  ])('no line on a page is thinner than a pixel of the screen, also after a zoom: %s', (_, draft, widths, dashes) => {
    const annotation = make(draft)
    const look = (svg: Element) => {
      const path = [...svg.querySelectorAll('path')].at(-1)
      const { strokeWidth = '', strokeDasharray = 'none' } = path ? getComputedStyle(path) : {}
      return [Math.round(Number.parseFloat(strokeWidth)), strokeDasharray.replaceAll('px', '')]
    }
    const elsewhere = look(draw(annotation))
    mount(
      <ScreenPixelContext value={{ current: 5 }}>
        <svg aria-hidden="true">
          <AnnotationRenderer annotation={annotation} />
        </svg>
      </ScreenPixelContext>,
    )
    const page = document.body.lastElementChild ?? document.body
    const looks = [elsewhere, look(page)]
    for (const pixel of [4, 0.5]) {
      widenThinLines(page, pixel)
      looks.push(look(page))
    }
    expect(looks.map(([width]) => width)).toEqual(widths)
    expect(looks.map(([, found]) => found).join('; ')).toBe(dashes ?? 'none; none; none; none')
  })

  it('leaves nothing of a thin line that is taken away', () => {
    const annotation = make({ type: 'line' })
    const pixel = { current: 5 }
    const svg = (strokeWidth: number) => (
      <ScreenPixelContext value={pixel}>
        <svg aria-hidden="true">
          <Path annotation={annotation} strokeWidth={strokeWidth} />
        </svg>
      </ScreenPixelContext>
    )
    const update = mount(svg(1))
    const width = () =>
      getComputedStyle(document.body.lastElementChild?.querySelector('path') ?? document.body).strokeWidth
    expect(width()).toBe('5px')
    update(svg(0))
    expect(width()).toBe('0px')
  })

  it('lights up links while the tool for links is in hand, but not in previews', async () => {
    const link = make({ id: 'a', type: 'hyperlink', fill: 'none', fillOpacity: 0 })
    const fillOf = (props = {}) => draw(link, props).querySelector('path')?.getAttribute('fill')
    const before = store.getState()
    expect(fillOf()).not.toBe('Highlight')
    store.dispatch(setCurrentTool('hyperlink'))
    expect([fillOf(), fillOf({ maskIdPrefix: 'preview' })]).toEqual(['Highlight', 'none'])
    setWholeState(before)
  })

  it('lights up the links of the file, too, also for a tool of the user', () => {
    const before = store.getState()
    const annotation = make({ type: 'hyperlink' })
    const draft: AnnotationDraft<ReferenceAnnotation> = { type: 'documentReference', pageId: 'page', referenceId: 'a' }
    const link = normalizeAnnotation({ ...draft, annotation })
    const fillOf = () => draw(link).querySelector('path')?.getAttribute('fill')
    expect(fillOf()).toBeUndefined()
    const ownTool = { ...TOOL_CATALOGUE.hyperlink, id: 'own' }
    setWholeState({ ...before, canvasTools: { ...before.canvasTools, own: ownTool }, canvasCurrentTool: 'own' })
    expect(fillOf()).toBe('Highlight')
    setWholeState(before)
  })

  it('shows what a measurement is by the new scale of its page', async () => {
    const before = store.getState()
    const line = make({ type: 'length', pageId: 'page', geometry: parseSvgPath('M0 0L100 0') })
    const caption = () => document.querySelector('tspan')?.textContent
    const setScale = (factor: number) =>
      setPageScales([
        { ...METRIC_IDENTITY, documentId: 'doc', pageId: 'page', factor: METRIC_IDENTITY.factor * factor },
      ])
    setScale(1)
    draw(line)
    expect(caption()).toBe('35.28 mm')
    setScale(100)
    await vi.waitFor(() => expect(caption()).toMatch(/^3,52[78]\b/))
    setWholeState(before)
  })

  it('masks the fill under a translucent stroke', () => {
    const node = draw(make({ id: 'a', type: 'rectangle', fillOpacity: 0.3, strokeOpacity: 0.5 }), {
      maskIdPrefix: 'preview',
    })
    expect(node.querySelector('mask')?.id).toBe('preview-fill-mask-a')
    const [, stroke, fill] = node.querySelectorAll('path')
    expect([stroke?.getAttribute('fill'), fill?.getAttribute('mask')]).toEqual(['none', 'url(#preview-fill-mask-a)'])
    expect(draw(make({ type: 'rectangle' })).querySelectorAll('path, mask')).toHaveLength(1)
  })

  it('dashes the line but not its ends, and shows both with one opacity', () => {
    const line = make({
      type: 'line',
      strokeStyle: 2,
      strokeOpacity: 0.5,
      endStyle: 'openArrow',
      geometry: parseSvgPath('M0 0L100 0'),
    })
    const [path, ends] = draw(line).querySelectorAll('path')
    expect([path?.getAttribute('stroke-dasharray'), ends?.getAttribute('stroke-dasharray')]).toEqual(['16,8', null])
    expect([path?.getAttribute('stroke-opacity'), path?.closest('[opacity="0.5"]')?.tagName]).toEqual(['1', 'g'])
  })

  it('blends a selected highlighter together with its outline', () => {
    const marker = make({ type: 'textHighlight', fillOpacity: 1, strokeWidth: 0 })
    expect(draw(marker).querySelector('path')?.style.mixBlendMode).toBe('multiply')
    const node = draw(marker, { withOutline: HIGHLIGHT_HOVER })
    expect(node.querySelector('g')?.style.mixBlendMode).toBe('multiply')
    expect([...node.querySelectorAll('path')].map((path) => path.style.mixBlendMode)).toEqual(['', ''])
    expect(node.querySelector('path')?.getAttribute('stroke')).toBe('#4064F4')
  })

  it('keeps outlines three pixels wide', () => {
    const outline = draw(make({ type: 'polyLine' }), { withOutline: HIGHLIGHT_HOVER }).querySelector('path')
    expect(Number(outline?.getAttribute('stroke-width'))).toBeCloseTo(4 + 3.01)
  })

  it('draws nothing for what is flattened or removed', () => {
    expect(draw(make({ type: 'rectangle', isFlattened: true })).querySelector('path')).toBeNull()
    expect(draw(make({ type: 'documentDereference' })).querySelector('path')).toBeNull()
  })

  it('draws a markup of the file only until the picture of its page has it in its new place', () => {
    const annotation = make({ type: 'rectangle' })
    const draft: AnnotationDraft<ReferenceAnnotation> = { type: 'documentReference', pageId: 'page', referenceId: 'a' }
    const inFile = normalizeAnnotation({ ...draft, annotation })
    const moved = { ...inFile, matrix: [1, 0, 0, 1, 5, 0] } as const
    const isDrawn = (record: AnnotationRecord) => draw(record).querySelector('path') !== null
    tellPictureShown('page', null)
    expect([isDrawn(inFile), isDrawn(moved)]).toEqual([false, true])
    tellPictureShown('page', [moved])
    expect([isDrawn(inFile), isDrawn(moved)]).toEqual([true, false])
  })

  it('leaves the others visible when one fails, and tries again when that one changes', () => {
    vi.spyOn(console, 'error').mockImplementation(() => {})
    const broken = make({ id: 'broken', type: 'callout', geometry: parseSvgPath('M0 0L5 5') })
    const page = (annotation: AnnotationRecord) => (
      <svg aria-hidden="true">
        <AnnotationRenderer annotation={annotation} />
        <AnnotationRenderer annotation={make({ id: 'sound', type: 'rectangle' })} />
      </svg>
    )
    const drawn = () => [...document.querySelectorAll('path[id]')].map(({ id }) => id)
    const update = mount(page(broken))
    expect(drawn()).toEqual(['sound'])
    update(page({ ...broken, geometry: parseSvgPath('M0 0L5 5L20 20L90 90') }))
    expect(drawn()).toEqual(['broken', 'sound'])
  })
})

describe('ListBase', () => {
  const pageKey = { documentId: 'document', pageId: 'page', page: 1 }
  const dimensions = pageDimensionsFromCrop([0, 200, 100, 0], 0)
  const first = make({ id: 'first', type: 'rectangle', zOrder: 2, userId: 'guest' })
  const second = make({ id: 'second', type: 'rectangle', zOrder: 1 })
  const onPage = (id: string) => document.querySelector<SVGPathElement>(`path[id=${id}]`)
  const before = store.getState()

  beforeEach(() => {
    setWholeState(setPageAnnotations(store.getState(), pageKey, { first, second }))
    return () => setWholeState(before)
  })
  afterEach(() => vi.restoreAllMocks())

  it('draws in the order of the page and lights up what is selected', async () => {
    mount(<ListBase pageKey={pageKey} dimensions={dimensions} />)
    const order = () => [...document.querySelectorAll('path[id]')].map(({ id }) => id)
    expect(order()).toEqual(['second', 'first'])
    setWholeState(setPageSelection(store.getState(), pageKey, ['second']))
    await vi.waitFor(() => expect(order()).toEqual(['second', 'second', 'first']))
    setWholeState(setAnnotation(store.getState(), pageKey, { ...second, isLocked: true }))
    await vi.waitFor(() => expect(order()).toEqual(['second', 'first']))
  })

  it('shows what is being edited on the selected markups that the user may edit', async () => {
    const theirs = { ...second, userId: 'them' }
    const state = setPageAnnotations(store.getState(), pageKey, { first, theirs })
    const selected = setPageSelection(state, pageKey, ['first', 'theirs'])
    setWholeState(setChangeset(selected, pageKey, { outline: { stroke: '#0000ff' } }))
    mount(<ListBase pageKey={pageKey} dimensions={dimensions} />)
    const strokes = () => [...document.querySelectorAll('path[id]')].map((path) => path.getAttribute('stroke'))
    expect(strokes()).toEqual(['#ff0000', '#0000ff'])
    setWholeState(setChangeset(store.getState(), pageKey, null))
    await vi.waitFor(() => expect(strokes()).not.toContain('#0000ff'))
  })

  it('draws hundreds of markups anew in turns, until all have the last look', async () => {
    const many = Object.fromEntries(
      Array.from({ length: 200 }, (_, index) => [`m${index}`, { ...first, id: `m${index}` }]),
    )
    const state = setPageAnnotations(store.getState(), pageKey, many)
    setWholeState(setPageSelection(state, pageKey, Object.keys(many)))
    mount(<ListBase pageKey={pageKey} dimensions={dimensions} />)
    const strokes = () =>
      new Set(Array.from(document.querySelectorAll('path[id]'), (path) => path.getAttribute('stroke')))
    for (const stroke of ['#0000ff', '#00ffff', '#ffff00']) {
      setWholeState(setChangeset(store.getState(), pageKey, { outline: { stroke } }))
      await nextFrame()
    }
    await vi.waitFor(() => expect(strokes()).toEqual(new Set(['#ffff00'])))
    setWholeState(setChangeset(store.getState(), pageKey, null))
    await vi.waitFor(() => expect(strokes()).not.toContain('#ffff00'))
  })

  it('dims what lies outside the focused layer as far as the user has set', () => {
    const draw = mount(<ListBase pageKey={pageKey} dimensions={dimensions} isLayerFocusMode activeLayerId="other" />)
    const opacity = () => getComputedStyle(onPage('first')?.closest('g[style*=opacity]') ?? document.body).opacity
    expect(opacity()).toBe('0.15')
    draw(<ListBase pageKey={pageKey} dimensions={dimensions} isLayerFocusMode activeLayerId="general" />)
    expect(opacity()).toBe('1')
  })

  it('moves markups on the layer above all pages without drawing them again, also when the move is stored', async () => {
    mount(
      <svg aria-hidden="true">
        <ListBase pageKey={pageKey} dimensions={dimensions} />
        <g id="layer" />
      </svg>,
    )
    const layerNode = document.querySelector<SVGGElement>('#layer')
    const announce = (annotations: readonly AnnotationRecord[] | null) =>
      window.dispatchEvent(
        new CustomEvent('annotationsTransformation', {
          detail: annotations && {
            layerNode,
            annotations,
            annotationsIndexRecord: Object.fromEntries(annotations.map(({ id }, index) => [id, index])),
          },
        }),
      )
    const leftOf = (id: string) => onPage(id)?.getBoundingClientRect().left ?? 0
    const start = leftOf('first')
    const moved = (matrix: Matrix2D) => ({ ...first, matrix })

    announce([moved([1, 0, 0, 1, 5, 0])])
    announce([moved([1, 0, 0, 1, 7, 0])])
    expect([leftOf('first') - start, onPage('first')?.getAttribute('d')]).toEqual([7, expect.stringMatching(/^M0,0/)])
    expect([layerNode?.contains(onPage('first')), layerNode?.contains(onPage('second'))]).toEqual([true, false])

    announce([moved([2, 0, 0, 1, 7, 0])])
    await vi.waitFor(() => expect(onPage('first')?.getAttribute('d')).toMatch(/^M7,0/))
    expect(leftOf('first') - start).toBe(7)

    announce([moved([1, 0, 0, 1, 9, 0])])
    setWholeState(setAnnotation(store.getState(), pageKey, { ...moved([1, 0, 0, 1, 9, 0]), localRevision: 2 }))
    await vi.waitFor(() => expect(leftOf('first') - start).toBe(9))
    announce(null)
    await vi.waitFor(() => expect(layerNode?.childElementCount).toBe(0))
    expect([leftOf('first') - start, onPage('first')?.getAttribute('d')]).toEqual([9, expect.stringMatching(/^M0,0/)])
  })

  it('moves a crowded page as a whole, and leaves it where it was put', async () => {
    const ids = Array.from({ length: 300 }, (_, index) => `markup${index}`)
    const at = (x: number) => ids.map((id): AnnotationRecord => ({ ...second, id, matrix: [1, 0, 0, 1, x, 0] }))
    const store300 = (x: number) =>
      setWholeState(
        setPageAnnotations(store.getState(), pageKey, Object.fromEntries(at(x).map((one) => [one.id, one]))),
      )
    store300(0)
    mount(
      <svg aria-hidden="true">
        <ListBase pageKey={pageKey} dimensions={dimensions} />
        <g id="layer" />
      </svg>,
    )
    const announce = (annotations: readonly AnnotationRecord[] | null) => {
      const annotationsIndexRecord = Object.fromEntries(ids.map((id, index) => [id, index]))
      const layerNode = document.querySelector<SVGGElement>('#layer')
      const detail = annotations && { layerNode, annotations, annotationsIndexRecord }
      window.dispatchEvent(new CustomEvent('annotationsTransformation', { detail }))
    }
    const leftOf = (id: string) => onPage(id)?.getBoundingClientRect().left ?? 0
    const start = leftOf('markup299')
    const hasMovedBy = (x: number) => vi.waitFor(() => expect(leftOf('markup299') - start).toBe(x))
    announce(at(0))
    moveLayer([1, 0, 0, 1, 5, 0])
    await hasMovedBy(5)
    expect(document.querySelector('#layer')?.childElementCount).toBe(0)
    store300(5)
    await hasMovedBy(5)
    announce(null)
    moveLayer([1, 0, 0, 1, 0, 0])
    await hasMovedBy(5)
  })
})
