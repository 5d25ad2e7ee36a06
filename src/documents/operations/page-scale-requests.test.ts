import { beforeEach, expect, test, vi } from 'vitest'
import { METRIC_IDENTITY } from '@/annotations/measurement/scales'
import { getState } from '@/core/store/access'
import { store } from '@/core/store/store'
import { answerRequests, refusal } from '@/services/fake-server'
import { addDocument } from '../store/documents-slice'
import { documentCalibrations, getPageScale } from '../store/page-scales'
import { setDocumentPages } from '../store/pages-slice'
import { changeScalesAction, ensureDocumentCalibrations, putPageCalibration } from './page-scale-requests'

vi.hoisted(() => Object.assign(globalThis, { customEnv: { apiUrl: 'https://api.test/v1' } }))

const server = vi.fn<(request: string, body: unknown) => unknown>()
const page = { documentId: 'cloud', pageId: 'p' }
const chosen = { precision: 2, fromValue: 1, fromUnit: 'cm', toValue: 5, toUnit: 'm' } as const
const scale = () => getPageScale(getState(), 'p')
const { dispatch } = store

beforeEach(() => {
  server.mockReset()
  answerRequests(server)
  documentCalibrations.resetToInitialState()
  addDocument({ id: 'cloud', isCloud: true })
})

test('all pages get a scale together, or as the server says that it holds', async () => {
  server.mockReturnValue(refusal(500))
  await expect(dispatch(changeScalesAction('cloud', chosen, ['p', 'other']))).rejects.toMatchObject({ status: 500 })
  expect(scale()).toBeUndefined()
  server.mockImplementation((_request, body) => {
    const { calibration } = body as { calibration: object }
    return { calibrations: { p: calibration, other: { ...calibration, toValue: 7 }, third: {} } }
  })
  await dispatch(changeScalesAction('cloud', chosen, ['p', 'other', 'third']))
  expect(scale()).toMatchObject({ ...page, factor: expect.closeTo(500), unit: 'm' })
  expect(getPageScale(getState(), 'other')?.toValue).toBe(7)
  expect(getPageScale(getState(), 'third')).toBeUndefined()
  expect(server).toHaveBeenLastCalledWith('PUT documents/cloud/data/calibrations', {
    calibration: expect.objectContaining({ fromUnit: 'Centimeters', toUnit: 'Meters' }),
    pageIds: ['p', 'other', 'third'],
  })
  await putPageCalibration(page, { ...METRIC_IDENTITY, factor: 20, unit: 'm' })
  const exactly = { fromValue: 1, fromUnit: 'Millimeters', toValue: 0.02, toUnit: 'Meters' }
  expect(server.mock.lastCall?.[1]).toMatchObject(exactly)
})

test('a scale without a unit comes back from the server as it is', async () => {
  await putPageCalibration(page, { ...METRIC_IDENTITY, factor: 0.792, unit: ' ' as 'mm' })
  const calibration = server.mock.lastCall?.[1]
  server.mockReturnValue({ calibrations: { p: calibration } })
  setDocumentPages('cloud', [{ id: 'p', index: 0 }])
  await dispatch(ensureDocumentCalibrations('cloud'))
  expect(scale()).toMatchObject({ factor: expect.closeTo(0.792), unit: ' ' })
})

test('the server hears nothing of the scales of other documents, which change as its own do', async () => {
  const change = (scaleChange: Parameters<typeof changeScalesAction>[1]) =>
    dispatch(changeScalesAction('local', scaleChange, ['p']))
  await change({ precision: 5 })
  expect(scale()).toBeUndefined()
  await change({ ...chosen, isChosen: true })
  // Nobody has asked for this one.
  await change({ ...chosen, toValue: 1, isChosen: false })
  await change({ precision: 5 })
  expect(scale()).toMatchObject({ factor: expect.closeTo(500), precision: 5 })
  expect(server).not.toHaveBeenCalled()
})

test('the scales of all pages come in one answer, and those that are gone there go here', async () => {
  const stored = {
    precision: 2,
    fromValue: 1,
    fromUnit: 'Centimeters',
    toValue: 5,
    toUnit: 'Meters',
    displayUnit: 'Meters',
  }
  const place = { documentKey: { documentId: 'cloud' } }
  setDocumentPages('cloud', [
    { ...place, id: 'p', index: 0 },
    { ...place, id: 'q', index: 1 },
  ])
  server.mockReturnValue({ calibrations: { p: stored } })
  await dispatch(ensureDocumentCalibrations('cloud'))
  expect(scale()).toMatchObject({ factor: expect.closeTo(500) })
  server.mockReturnValue({ calibrations: { q: stored } })
  await dispatch(ensureDocumentCalibrations('cloud'))
  expect([scale(), getPageScale(getState(), 'q')?.unit]).toEqual([undefined, 'm'])
  expect(server).toHaveBeenCalledTimes(2)
})

test('everybody knows whether a user has chosen the scale of a page, or its file has brought it along', async () => {
  setDocumentPages('cloud', [{ documentKey: { documentId: 'cloud' }, id: 'p', index: 0 }])
  const ofFile = { ...METRIC_IDENTITY, isImplicit: false }
  for (const sent of [ofFile, { ...ofFile, isChosen: true }]) {
    await putPageCalibration(page, sent)
    server.mockReturnValueOnce({ calibrations: { p: server.mock.lastCall?.[1] } })
    await dispatch(ensureDocumentCalibrations('cloud'))
    expect(scale()?.isChosen).toBe(sent !== ofFile)
  }
})
