import { beforeEach, expect, test, vi } from 'vitest'
import { getPresetScale, METRIC_IDENTITY } from '@/annotations/measurement/scales'
import { getState } from '@/core/store/access'
import { createLegacyRootState } from '@/core/store/intents'
import { setWholeState } from '@/core/store/store'
import { makePageKey } from '@/core/values/document-keys'
import { addDocument } from '@/documents/store/documents-slice'
import { getPageScale, getSheetScale, setPageScales } from '@/documents/store/page-scales'
import { changePageHere, setDocumentPages } from '@/documents/store/pages-slice'
import { answerRequests, refusal } from '@/services/fake-server'
import { presetChoice } from '../scale-picker/scale-options'
import { applyPageScale } from './apply-page-scale'

vi.hoisted(() => Object.assign(globalThis, { customEnv: { apiUrl: 'https://api.test/v1' } }))

const documentKey = { documentId: 'cloud' }
const pages = [0, 1, 2, 3].map((index) => makePageKey({ pageId: `p${index + 1}`, index, documentKey }))
const scaled = () => pages.filter(({ pageId }) => getPageScale(getState(), pageId)).map(({ page }) => page)
const messages = () => Object.values(getState().messages.collection).map(({ children }) => children)
const oneToOne = presetChoice(METRIC_IDENTITY)

beforeEach(() => {
  vi.spyOn(console, 'error').mockReturnValue()
  setWholeState(createLegacyRootState())
  addDocument({ id: 'cloud', title: 'Plan', isCloud: true })
})

test('all pages get the scale, or none', async () => {
  answerRequests(() => refusal(500))
  expect(await applyPageScale(oneToOne, pages)).toBe(false)
  expect([scaled(), messages()]).toEqual([[], [expect.stringContaining('while setting the page scale, try again')]])
})

test('without a connection, nobody is sent to the support', async () => {
  vi.spyOn(console, 'warn').mockReturnValue()
  answerRequests(() => Promise.reject(new TypeError('Failed to fetch')))
  expect(await applyPageScale(oneToOne, pages)).toBe(false)
  expect(messages()).toEqual([expect.stringContaining('There was no connection while setting the page scale')])
})

test('a preset that no longer exists changes no page', async () => {
  expect(getPresetScale('gone')).toBeUndefined()
  expect(await applyPageScale({ ...oneToOne, presetScaleId: 'gone' }, pages)).toBe(false)
  expect([scaled(), messages()]).toEqual([[], [expect.stringContaining('while setting the page scale, try again')]])
})

test('what others have calibrated on a sheet stays, also where its drawings are read only later', async () => {
  const local = { documentId: 'local' }
  const sheet = makePageKey({ pageId: 'sheet', index: 0, documentKey: local })
  setDocumentPages('local', [{ id: 'sheet', index: 0, documentKey: local }])
  const drawing = (id: string, width: number, factor: number) => ({
    box: { left: 0, right: width, top: 0, bottom: 100 },
    scale: { ...METRIC_IDENTITY, id, factor, share: factor / 100 },
    hasUnit: true,
  })
  const [plan, detail] = [drawing('plan', 200, 100), drawing('detail', 50, 10)]
  const calibrated = { detail: [30, 'mm', 0] } as const
  const known = { given: plan.scale, largest: plan.scale, calibrated }
  setPageScales([{ ...plan.scale, ...local, pageId: 'sheet', isChosen: true, sheet: known }])
  await applyPageScale(oneToOne, [sheet])
  changePageHere('local', 'sheet', { scaledDrawings: { drawings: [plan, detail] } })
  expect(getSheetScale(getState(), 'sheet')?.sheet).toMatchObject({ given: { id: 'plan' }, calibrated })
})
