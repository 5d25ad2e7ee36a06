import type { ReactNode } from 'react'
import { beforeEach, describe, expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { METRIC_IDENTITY } from '@/annotations/measurement/scales'
import { pageDimensionsFromCrop } from '@/annotations/page-dimensions'
import { type AnnotationDraft, type AnnotationRecord, normalizeAnnotation } from '@/annotations/records'
import { TOOL_CATALOGUE } from '@/annotations/tool-catalogue'
import { parseSvgPath } from '@/core/geometry/path-commands'
import { tellLeaving } from '@/core/messaging/leaving'
import { getState } from '@/core/store/access'
import { createLegacyRootState } from '@/core/store/intents'
import { setWholeState } from '@/core/store/store'
import { setCurrentUser } from '@/core/user/current-user'
import { makePageKey } from '@/core/values/document-keys'
import { getPageAnnotationMap, setPageAnnotations } from '@/documents/annotations/collection'
import { canUndo, canvasHistoryBookUndo } from '@/documents/annotations/history'
import { canvasPageSelectionSet } from '@/documents/annotations/selection'
import { setPageScales } from '@/documents/store/page-scales'
import { setDocumentPages } from '@/documents/store/pages-slice'
import { canvasPageAnnotationsDelete } from '@/sync/annotation-intents/page-intents'
import { find, mount } from '@/ui/kit/mount'
import { realInput } from '@/ui/kit/real-input'
import { SelectionDataProvider, useSelectionData } from '../selection/selection-data'
import { CaptionAttributes } from './caption-inputs'
import { ColorControl } from './color-controls'
import { DepthInputs } from './measurement-inputs'
import { PropertySourceProvider } from './property-source'
import { OpacityControl, ThicknessControl } from './thickness-opacity'
import { useToolProperties } from './tool-source'

const documentKey = { documentId: 'doc' }
const pageKey = makePageKey({ pageId: 'page', documentKey })
const dimensions = pageDimensionsFromCrop([0, 400, 300, 0], 0)
const SQUARE = parseSvgPath('M0 0L10 0L10 10L0 10Z')
const make = (draft: AnnotationDraft): AnnotationRecord =>
  normalizeAnnotation({ userId: 'me', stroke: '#E11D2E', strokeWidth: 2, geometry: SQUARE, pageId: 'page', ...draft })

const PEN = make({ id: 'pen', type: 'ink', fill: '#E11D2E', fillOpacity: 1, strokeOpacity: 0 })
const EMPTY = make({ id: 'empty', type: 'rectangle', fill: 'none', fillOpacity: 0, strokeWidth: 8 })
const THIN = make({ id: 'thin', type: 'rectangle', fill: 'none', fillOpacity: 0 })
const TEXT = make({ id: 'text', type: 'text', tertiaryColor: 'none', tertiaryOpacity: 0, tertiarySize: 0 })

const Controls = () => (
  <div style={{ width: 240 }}>
    <ColorControl group="outline" />
    <ThicknessControl />
    <OpacityControl group="outline" />
  </div>
)

const SelectionControls = ({ children = <Controls /> }: { children?: ReactNode }) => (
  <PropertySourceProvider value={useSelectionData().properties}>{children}</PropertySourceProvider>
)

const ToolControls = ({ toolId, children = <Controls /> }: { toolId: string; children?: ReactNode }) => (
  <PropertySourceProvider value={useToolProperties(toolId)}>{children}</PropertySourceProvider>
)

const stored = (id: string) => getPageAnnotationMap(getState(), pageKey)?.[id]
const tool = (id: string) => getState().canvasTools[id]
const slider = (name: string) => find(`[role=slider][aria-label=${name}]`)

/** Presses a thumb and moves the hand; it stays pressed. */
async function pull(name: string, ...distances: number[]): Promise<readonly [number, number]> {
  const { x, y, width, height } = slider(name).getBoundingClientRect()
  const at = (distance: number) => [x + width / 2 + distance, y + height / 2] as const
  await realInput.mouse('move', at(0))
  await realInput.mouse('down', at(0))
  for (const distance of distances) await realInput.mouse('move', at(distance))
  return at(distances.at(-1) ?? 0)
}

beforeEach(() => {
  setWholeState(createLegacyRootState())
  setDocumentPages('doc', [{ id: 'page', index: 0, dimensions }])
  setCurrentUser({ id: 'me' })
})

test('a depth is asked for in the unit of the page, whatever the user measures in, until another is chosen', async () => {
  const wall = make({ id: 'wall', type: 'area', depth: 0, depthUnit: 'in', scale: METRIC_IDENTITY })
  setWholeState(setPageAnnotations(getState(), pageKey, { wall }))
  setPageScales([{ ...METRIC_IDENTITY, isImplicit: false, unit: 'm', documentId: 'doc', pageId: 'page' }])
  canvasPageSelectionSet(pageKey, ['wall'])
  mount(
    <SelectionDataProvider documentKey={documentKey} canMarkup>
      <SelectionControls>
        <DepthInputs title="Depth" pageId="page" />
      </SelectionControls>
    </SelectionDataProvider>,
  )
  await userEvent.fill(page.getByLabelText('Depth'), '2.5')
  await userEvent.keyboard('{Enter}')
  await vi.waitFor(() => expect(stored('wall')).toMatchObject({ depth: 2.5, depthUnit: 'm' }))
})

test.each([[[]], [['4.50']]])(
  'Escape takes back a depth also after a look at another window, then typed: %s',
  async (more) => {
    const wall = make({ id: 'wall', type: 'area', depth: 1, depthUnit: 'm', scale: METRIC_IDENTITY })
    setWholeState(setPageAnnotations(getState(), pageKey, { wall }))
    canvasPageSelectionSet(pageKey, ['wall'])
    mount(
      <SelectionDataProvider documentKey={documentKey} canMarkup>
        <SelectionControls>
          <DepthInputs title="Depth" pageId="page" />
        </SelectionControls>
      </SelectionDataProvider>,
    )
    const field = page.getByLabelText('Depth')
    await field.fill('2.5')
    // As browsers tell it: the field keeps the focus for the time when the window is back.
    field.element().dispatchEvent(new FocusEvent('focusout', { bubbles: true }))
    dispatchEvent(new FocusEvent('blur'))
    await vi.waitFor(() => expect(stored('wall')).toMatchObject({ depth: 2.5 }))
    for (const text of more) await userEvent.keyboard(`{Control>}a{/Control}${text}`)
    await userEvent.keyboard('{Escape}')
    await vi.waitFor(() => expect(stored('wall')).toMatchObject({ depth: 1 }))
  },
)

test('a label that two people write has the words of both, also when its field goes with the screen', async () => {
  const door = make({ id: 'door', type: 'length', captionLabel: 'Door 80', userId: 'me' })
  setWholeState(setPageAnnotations(getState(), pageKey, { door }))
  canvasPageSelectionSet(pageKey, ['door'])
  const field = (
    <SelectionDataProvider documentKey={documentKey} canMarkup>
      <SelectionControls>
        <CaptionAttributes hasLengths hasAreas={false} hasPlacement hasSegments={false} />
      </SelectionControls>
    </SelectionDataProvider>
  )
  const draw = mount(field)
  await page.getByRole('textbox', { name: 'Label' }).fill('Door 80 left')
  setWholeState(setPageAnnotations(getState(), pageKey, { door: { ...door, captionLabel: 'Gate 80' } }))
  draw(null)
  await vi.waitFor(() => expect(stored('door')).toMatchObject({ captionLabel: 'Gate 80 left' }))
  // The page may be closed before its field is left.
  draw(field)
  await page.getByRole('textbox', { name: 'Label' }).fill('Gate 90')
  tellLeaving()
  await vi.waitFor(() => expect(stored('door')).toMatchObject({ captionLabel: 'Gate 90' }))
})

describe('what is selected', () => {
  function select(...markups: readonly AnnotationRecord[]) {
    const map = Object.fromEntries(markups.map((markup) => [markup.id, markup]))
    setWholeState(setPageAnnotations(getState(), pageKey, map))
    canvasPageSelectionSet(pageKey, Object.keys(map))
    mount(
      <SelectionDataProvider documentKey={documentKey} canMarkup>
        <SelectionControls />
      </SelectionDataProvider>,
    )
  }

  test('fades together, each markup in its own way, and comes back in one step', async () => {
    select(PEN, EMPTY, TEXT)
    const at = await pull('Opacity', -40, -80)
    expect(stored('pen')).toBe(PEN)
    await realInput.mouse('up', at)
    await vi.waitFor(() => expect(stored('pen')?.fillOpacity).toBeLessThan(0.8))
    const { fillOpacity } = stored('pen') ?? {}
    expect(stored('empty')).toMatchObject({ strokeOpacity: fillOpacity, fill: 'none', fillOpacity: 0 })
    expect(stored('text')).toBe(TEXT)
    await canvasHistoryBookUndo(documentKey)
    expect([stored('pen')?.fillOpacity, stored('empty')?.strokeOpacity]).toEqual([1, 1])
    expect(canUndo(documentKey)(getState())).toBe(false)
  })

  test('gets the colour of a line where it has one: texts beside it get a border only when they are alone', async () => {
    select(EMPTY, TEXT)
    await page.getByRole('radio', { name: '#0066D4' }).click()
    await vi.waitFor(() => expect(stored('empty')?.stroke).toBe('#0066D4'))
    expect(stored('text')).toBe(TEXT)
    canvasPageSelectionSet(pageKey, ['text'])
    await page.getByRole('radio', { name: '#0066D4' }).click()
    await vi.waitFor(() => expect(stored('text')).toMatchObject({ tertiaryColor: '#0066D4', tertiaryOpacity: 1 }))
  })

  test('keeps what nobody changed, also where it differs', async () => {
    select(EMPTY, THIN)
    await realInput.mouse('up', await pull('Thickness'))
    const field = page.getByRole('combobox', { name: 'Thickness' })
    await expect.element(field).toHaveAttribute('placeholder', 'Mixed')
    await field.click()
    await userEvent.keyboard('{Enter}')
    await field.fill('nonsense')
    await userEvent.keyboard('{Enter}')
    expect([stored('empty'), stored('thin')]).toEqual([EMPTY, THIN])
    await field.fill('70')
    await userEvent.keyboard('{Enter}')
    await vi.waitFor(() => expect([stored('empty')?.strokeWidth, stored('thin')?.strokeWidth]).toEqual([64, 64]))
  })

  test('is as before after Escape, however the hand goes on', async () => {
    select(EMPTY)
    await pull('Thickness', 30, 60)
    await userEvent.keyboard('{Escape}')
    await realInput.mouse('move', [0, 0])
    await realInput.mouse('up', [0, 0])
    expect([stored('empty'), slider('Thickness').getAttribute('aria-valuenow')]).toEqual([EMPTY, '8'])
    expect(canUndo(documentKey)(getState())).toBe(false)
  })

  test('goes on without what was deleted elsewhere during a drag', async () => {
    select(EMPTY, THIN)
    const at = await pull('Opacity', -40, -80)
    await canvasPageAnnotationsDelete(pageKey, [THIN])
    await realInput.mouse('up', at)
    await vi.waitFor(() => expect(stored('empty')?.strokeOpacity).toBeLessThan(0.8))
    expect(stored('thin')).toBeUndefined()
  })

  test('changes in one step while a key is held', async () => {
    select(EMPTY)
    slider('Thickness').focus()
    await userEvent.keyboard('{ArrowRight>3}')
    expect(stored('empty')).toBe(EMPTY)
    await userEvent.keyboard('{/ArrowRight}')
    await vi.waitFor(() => expect(stored('empty')?.strokeWidth).toBe(15))
    await canvasHistoryBookUndo(documentKey)
    expect(canUndo(documentKey)(getState())).toBe(false)
  })
})

describe('the tool in hand', () => {
  test('draws with what was chosen: a pen in its fill, a text box with its border', async () => {
    mount(<ToolControls toolId="ink" />)
    await page.getByRole('radio', { name: '#0066D4' }).click()
    expect(tool('ink')).toMatchObject({ fill: '#0066D4', stroke: TOOL_CATALOGUE.ink.stroke, strokeOpacity: 0 })
    slider('Thickness').focus()
    await userEvent.keyboard('{Home}')
    await vi.waitFor(() => expect(tool('ink')?.strokeWidth).toBe(0.25))
    mount(<ToolControls toolId="text" />)
    await page.getByRole('radio', { name: '#0066D4' }).last().click()
    const border = { tertiaryColor: '#0066D4', tertiaryOpacity: 1, tertiarySize: 0.5 }
    expect(tool('text')).toMatchObject({ ...border, stroke: TOOL_CATALOGUE.text.stroke })
  })

  test('keeps what was typed, when its field is left', async () => {
    mount(
      <ToolControls toolId="length">
        <CaptionAttributes hasLengths hasAreas={false} hasPlacement hasSegments={false} />
      </ToolControls>,
    )
    await page.getByRole('textbox', { name: 'Label' }).fill('Cable')
    await userEvent.keyboard('{Tab}')
    expect(tool('length')?.captionLabel).toBe('Cable')
    await page.getByRole('checkbox', { name: 'Depth' }).click()
    expect(tool('length')).toMatchObject({
      captionLabel: 'Cable',
      captionSectionVisibility: { length: true, depth: true },
    })
  })

  test('forgets what the hand only passed', async () => {
    mount(<ToolControls toolId="rectangle" />)
    await pull('Thickness', 40)
    await vi.waitFor(() => expect(tool('rectangle')?.strokeWidth).toBeGreaterThan(2))
    await userEvent.keyboard('{Escape}')
    expect(tool('rectangle')).toEqual(TOOL_CATALOGUE.rectangle)
    await realInput.mouse('up', [0, 0])
  })
})
