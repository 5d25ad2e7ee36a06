import { beforeEach, expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { METRIC_IDENTITY } from '@/annotations/measurement/scales'
import { normalizeAnnotation } from '@/annotations/records'
import { isLastDrawn, isPutAside } from '@/canvas/interaction/aside'
import { selectCurrentTool, setCurrentTool } from '@/canvas/toolbox/current-tool'
import { onSamplePage, SAMPLE_PAGE, SampleToolPage } from '@/canvas/tools/sample-tool-page'
import { parseSvgPath } from '@/core/geometry/path-commands'
import { dispatch, getState } from '@/core/store/access'
import { setWholeState } from '@/core/store/store'
import { setSettings } from '@/core/user/current-user'
import { getPageAnnotationMap } from '@/documents/annotations/collection'
import { getPageScale, getRecentScales, setPageScales } from '@/documents/store/page-scales'
import { addPages, setDocumentPages } from '@/documents/store/pages-slice'
import { canvasPageAnnotationsCreate } from '@/sync/annotation-intents/page-intents'
import { openScaleBanner } from '@/sync/annotation-intents/scale-banner'
import { mount } from '@/ui/kit/mount'
import { realInput } from '@/ui/kit/real-input'
import { PageScaleDialog } from './page-scale-dialog'
import { startCalibration } from './start-calibration'

const initialState = getState()
const length = normalizeAnnotation({ type: 'length', geometry: parseSvgPath('M100 100L200 100'), userId: 'me' })
const measurements = () => Object.values(getPageAnnotationMap(getState(), SAMPLE_PAGE) ?? {})
const scale = () => getPageScale(getState(), SAMPLE_PAGE.pageId)
const tool = () => selectCurrentTool(getState())
const dialog = () => page.getByRole('dialog', { name: 'Set page scale' })
const press = (name: string) => userEvent.click(page.getByRole('button', { name, exact: true }))

async function trace(from: readonly [number, number], to: readonly [number, number]) {
  const [start, end] = [onSamplePage(from), onSamplePage(to)]
  await realInput.mouse('move', start)
  await realInput.mouse('down', start)
  await realInput.mouse('move', [start[0] + 10, start[1]])
  await realInput.mouse('move', end)
  await realInput.mouse('up', end)
}

/** Draws the page's first measurement, which asks for a scale. */
async function measure() {
  await canvasPageAnnotationsCreate(SAMPLE_PAGE, length, 'me')
  await expect.element(dialog()).toBeVisible()
  expect(measurements()).toEqual([])
}

beforeEach(async () => {
  await page.viewport(900, 820)
  setWholeState(initialState)
  setSettings({ measurementUnit: 'mm' })
  setDocumentPages(SAMPLE_PAGE.documentId, [{ id: SAMPLE_PAGE.pageId, index: 0 }])
  dispatch(setCurrentTool('length'))
  mount(
    <>
      <div style={{ width: 900, height: 800 }}>
        <SampleToolPage toolId="calibration" />
      </div>
      <PageScaleDialog documentKey={{ documentId: SAMPLE_PAGE.documentId }} />
    </>,
  )
})

test('a measurement waits until a length of the drawing was traced and its real length typed', async () => {
  await measure()
  await press('Calibrate')
  await vi.waitFor(() => expect(document.querySelector('[role=dialog]')).toBeNull())
  expect(tool()).toBe('calibration')
  await trace([100, 400], [354, 400])
  await expect.element(page.getByLabelText('On paper', { exact: true })).toHaveValue('89.606')
  expect(tool()).toBe('length')
  await userEvent.keyboard('896.06{Enter}')
  await vi.waitFor(() => expect(measurements()).toMatchObject([{ type: 'length' }]))
  expect(scale()).toMatchObject({ factor: expect.closeTo(10, 9), isImplicit: false })
  expect(getRecentScales(getState())).toMatchObject([{ kind: 'custom', title: '1 : 10' }])
})

test('the next measurement may begin close beside the one that has waited', async () => {
  await measure()
  await press('Apply scale')
  await vi.waitFor(() => expect(isLastDrawn(measurements()[0]?.id)).toBe(true))
  // Fingers, which point at nothing, get its bar, too.
  await vi.waitFor(() => expect(isPutAside(measurements()[0]?.id)(getState())).toBe(false), 4000)
})

test('a new precision leaves the scale that somebody has given the page meanwhile, and pages that others add don’t matter', async () => {
  const { documentId, pageId } = SAMPLE_PAGE
  const chosen = { ...METRIC_IDENTITY, documentId, pageId, isChosen: true, isImplicit: false, unit: 'm' } as const
  setPageScales([{ ...chosen, factor: 50 }])
  openScaleBanner({ pageId })
  await userEvent.click(page.getByRole('combobox', { name: 'Precision' }))
  setPageScales([{ ...chosen, factor: 20 }])
  addPages(documentId, [{ id: 'by others', index: 0, order: -1 }])
  await userEvent.click(page.getByRole('option', { name: '0.001' }))
  await press('Apply scale')
  await vi.waitFor(() => expect(scale()).toMatchObject({ factor: 20, precision: 3 }))
})

test('a length that is traced again counts, also with the same length in reality', async () => {
  for (const [end, factor] of [
    [354, 50],
    [227, 100],
  ] as const) {
    startCalibration()
    await trace([100, 400], [end, 400])
    await expect.element(dialog()).toBeVisible()
    await userEvent.keyboard('4480.3')
    await press('Apply scale')
    await vi.waitFor(() => expect(scale()?.factor).toBeCloseTo(factor, 0))
    await vi.waitFor(() => expect(document.querySelector('[role=dialog]')).toBeNull())
  }
})

test('whoever puts the calibration away is asked again; whoever closes the dialog gives the measurement up', async () => {
  await measure()
  await press('Calibrate')
  dispatch(setCurrentTool('ink'))
  await expect.element(dialog()).toBeVisible()
  expect(tool()).toBe('ink')
  await press('Cancel')
  await vi.waitFor(() => expect(document.querySelector('[role=dialog]')).toBeNull())
  expect([measurements(), scale()]).toEqual([[], undefined])
})

test('a length typed before its unit is chosen stays as it is, and is shown with the decimals of that unit', async () => {
  setSettings({ measurementUnit: 'fractional_in' })
  await measure()
  await press('Calibrate')
  await vi.waitFor(() => expect(document.querySelector('[role=dialog]')).toBeNull())
  await trace([100, 400], [388, 400])
  const onPaper = page.getByLabelText('On paper', { exact: true })
  await expect.element(onPaper).toHaveValue('4')
  await userEvent.keyboard('30')
  // The traced line is as long in any unit.
  await userEvent.click(page.getByLabelText('Unit on paper'))
  await userEvent.click(page.getByRole('option', { name: 'Centimeters (cm)', exact: true }))
  await expect.element(onPaper).toHaveValue('10.16')
  await userEvent.click(page.getByLabelText('Unit in reality'))
  await userEvent.click(page.getByRole('option', { name: 'Meters (m)', exact: true }))
  await press('Apply scale')
  await vi.waitFor(() => expect(scale()).toMatchObject({ fromValue: 10.16, toValue: 30, unit: 'm', precision: 2 }))
})

test('feet, inches and metres that are typed choose their unit, and a thousand of the Swiss doesn’t', async () => {
  for (const [typed, scaled] of [
    [`4'6"`, { factor: expect.closeTo(13.5, 6), unit: 'fractional_ft_in' }],
    [`49'-0"`, { factor: expect.closeTo(147, 6), unit: 'fractional_ft_in' }],
    // Typed anew, it is still in metres.
    ['4 m{Control>}a{/Control}5', { factor: expect.closeTo(5000 / 101.6, 6), unit: 'm' }],
    [`1'016`, { factor: expect.closeTo(10, 6), unit: 'mm' }],
  ] as const) {
    startCalibration()
    await trace([100, 400], [388, 400])
    const length = page.getByLabelText('In reality', { exact: true })
    await expect.element(length).toHaveFocus()
    if (scaled.unit === 'mm') {
      await userEvent.click(page.getByLabelText('Unit in reality'))
      await userEvent.click(page.getByRole('option', { name: 'Millimeters (mm)', exact: true }))
      await userEvent.click(length)
    }
    await userEvent.keyboard(typed)
    await press('Apply scale')
    await vi.waitFor(() => expect(scale()).toMatchObject(scaled))
    await vi.waitFor(() => expect(document.querySelector('[role=dialog]')).toBeNull())
  }
})

test('Enter takes the scale that was searched for, not the one that stands there', async () => {
  setSettings({ measurementUnit: 'in' })
  await measure()
  await userEvent.click(page.getByRole('combobox', { name: 'Preset' }))
  await userEvent.keyboard('1:150')
  await expect.element(page.getByText('Nothing found')).toBeVisible()
  await userEvent.keyboard('{Enter}{Backspace}{Backspace}{Backspace}50')
  const wanted = page.getByRole('option', { name: '1:50', exact: true })
  await expect.element(wanted).toHaveAttribute('data-active-item')
  await userEvent.keyboard('{Enter}')
  await press('Apply scale')
  await vi.waitFor(() => expect(scale()).toMatchObject({ fromValue: 1, toValue: 50 }))
})

test('an untouched dialog leaves the page at 1:1, also for whoever measures in inches', async () => {
  setSettings({ measurementUnit: 'in' })
  await measure()
  await press('Apply scale')
  await vi.waitFor(() => expect(measurements()).toHaveLength(1))
  expect(scale()).toMatchObject({ factor: 1, unit: 'fractional_in', isImplicit: true })
})
