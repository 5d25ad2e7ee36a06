import { beforeEach, expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { getTool } from '@/annotations/tool-catalogue'
import { pathBounds } from '@/core/geometry/path-commands'
import { getState } from '@/core/store/access'
import { setWholeState } from '@/core/store/store'
import { getSignatures } from '@/sync/signatures'
import { ShownDialogs } from '@/ui/kit/dialog/shown-dialog'
import { mount } from '@/ui/kit/mount'
import { openNewSignature } from './new-signature-dialog'

const initialState = getState()
const saved = () => Object.values(getSignatures(getState()))
const save = page.getByRole('button', { name: 'Save signature' })

beforeEach(async () => {
  await page.viewport(800, 820)
  setWholeState(initialState)
  mount(<ShownDialogs />)
  openNewSignature(getTool('signature') as Parameters<typeof openNewSignature>[0])
  await expect.element(save).toBeDisabled()
})

const pad = page.getByRole('application')

/** Two lines, one above the other. The second begins before the first has its outline. */
async function draw(): Promise<void> {
  const { left, top } = pad.element().getBoundingClientRect()
  const fire = (type: string, x: number, y: number) =>
    pad
      .element()
      .querySelector('[data-playground] rect')
      ?.dispatchEvent(
        new PointerEvent(type, { bubbles: true, pointerId: 1, clientX: left + x, clientY: top + y, pressure: 0.5 }),
      )
  for (const y of [50, 150]) {
    fire('pointerdown', 50, y)
    for (let x = 60; x <= 250; x += 10) fire('pointermove', x, y)
    fire('pointerup', 250, y)
  }
  await expect.poll(() => pad.element().querySelectorAll('path').length).toBe(2)
}

test('what was drawn stays in view when the device is turned, and is as before when that is turned back', async () => {
  await draw()
  // In hundredths of the pad, which still grows while its dialog opens
  const places = () => {
    const box = pad.element().getBoundingClientRect()
    const part = (height: number) => Math.round((height / box.height) * 100)
    return [...pad.element().querySelectorAll('path')].map((stroke) => {
      const { top, bottom } = stroke.getBoundingClientRect()
      return { above: part(top - box.top), below: part(box.bottom - bottom) }
    })
  }
  await expect.poll(places).toHaveLength(2)
  const before = places()
  await page.viewport(820, 340)
  await expect.poll(() => pad.element().clientHeight).toBeLessThan(150)
  for (const { above, below } of places()) expect(Math.min(above, below)).toBeGreaterThan(0)
  await page.viewport(800, 820)
  await expect.poll(places).toEqual(before)
  await page.getByRole('button', { name: 'Close' }).click()
})

test('all strokes become one signature, in one colour', async () => {
  await draw()
  await page.getByRole('radio', { name: '#0066D4' }).click()
  await page.getByPlaceholder('Signature title').fill('Mine')
  await save.click()
  await vi.waitFor(() => expect(saved()).toHaveLength(1))
  const [signature] = saved()
  expect(signature).toMatchObject({ title: 'Mine', annotation: { fill: '#0066D4', strokeWidth: 0 } })
  const box = pathBounds(signature?.annotation.geometry ?? [])
  expect(Math.abs(box.top - box.bottom)).toBeGreaterThan(100)
})

test('a name is written in a hand of its own; a blank one is no signature', async () => {
  await page.getByRole('radio', { name: 'Type' }).click()
  const text = page.getByRole('textbox', { name: 'Signature', exact: true })
  await text.fill(' ')
  await expect.element(save).toBeDisabled()
  await text.fill('Jo')
  await expect.element(save).toBeEnabled()
  await save.click()
  await vi.waitFor(() => expect(saved()).toHaveLength(1))
  expect(saved()[0]?.annotation.geometry?.length).toBeGreaterThan(10)
})
