/*
 * Drives the hyperlink tool with real mouse and keyboard input on a sample page. Before each test,
 * the store is put back and an area is dragged from (200, 100) to (300, 150), so that a test
 * starts with the tool's question already open. The tests then answer it, close it or go on to
 * draw a target area, and compare the links on the page, the waiting choice and the current tool.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { normalizeAnnotation } from '@/annotations/records'
import { rectToPath } from '@/core/geometry/path-commands'
import { makeRect } from '@/core/geometry/rectangles'
import { dispatch, getState } from '@/core/store/access'
import { setWholeState } from '@/core/store/store'
import { getPageAnnotationMap } from '@/documents/annotations/collection'
import { mount } from '@/ui/kit/mount'
import { realInput } from '@/ui/kit/real-input'
import { setCurrentTool } from '../toolbox/current-tool'
import { getToolsAnnotation } from '../toolbox/edited-annotation'
import { getLinkAreaChoice, setLinkAreaChoice } from '../toolbox/link-area-choice'
import { SAMPLE_PAGE, SampleToolPage } from './sample-tool-page'

const initialState = getState()
beforeEach(async () => {
  await page.viewport(800, 820)
  setWholeState(initialState)
  dispatch(setCurrentTool('hyperlink'))
  mount(
    <div style={{ width: 800, height: 800 }}>
      <SampleToolPage toolId="hyperlink" />
    </div>,
  )
  await realInput.mouse('down', [200, 100])
  await realInput.mouse('move', [300, 150])
  await realInput.mouse('up', [300, 150])
})

/**
 * An annotation without an address would be listed as undefined, so an empty list also proves that
 * nothing was saved.
 */
const links = () => Object.values(getPageAnnotationMap(getState(), SAMPLE_PAGE) ?? {}).map(({ uri }) => uri)

test('a link is kept with its address, and no address runs as a script', async () => {
  const address = page.getByLabelText('Web address (URL)')
  await userEvent.fill(address, 'javascript:alert(1)')
  await userEvent.keyboard('{Enter}')
  await expect.element(page.getByRole('alert')).toHaveTextContent('Invalid URL')
  expect(links()).toEqual([])
  // The same field is filled again: a refused address leaves the question open.
  await userEvent.fill(address, 'example.com/plan')
  await userEvent.keyboard('{Enter}')
  await vi.waitFor(() => expect(links()).toEqual(['http://example.com/plan']))
})

test('nothing stays on the page when the question is closed', async () => {
  await page.getByRole('button', { name: 'Cancel' }).click()
  await vi.waitFor(() => expect([links(), getToolsAnnotation()]).toEqual([[], null]))
})

/**
 * Needs the question to be open. It waits until the dialog has gone, as the next drag has to reach
 * the page.
 */
async function chooseArea() {
  await page.getByRole('radio', { name: 'Area' }).click()
  await page.getByRole('button', { name: 'Choose Area' }).click()
  await expect.element(page.getByRole('dialog')).not.toBeInTheDocument()
}

test('a link waits in view until the area is drawn that it leads to', async () => {
  await chooseArea()
  // Counts previews: one for the waiting link, two while its target is being drawn as well.
  const drawn = () => document.querySelectorAll('[data-playground] path[fill="Highlight"]')
  await vi.waitFor(() => expect(drawn()).toHaveLength(1))
  await realInput.mouse('down', [300, 300])
  await realInput.mouse('move', [400, 400])
  await vi.waitFor(() => expect(drawn()).toHaveLength(2))
  await realInput.mouse('up', [400, 400])
  // Exactly one entry: the target area lives on in the address and is not saved as an annotation
  // itself.
  await vi.waitFor(() => expect(links()).toEqual([expect.stringMatching(/^#pageId-sample-page-area-/)]))
  expect([drawn().length, getLinkAreaChoice()]).toEqual([0, null])
})

test('a link that exists already waits through clicks, and hears when Escape gives its area up', async () => {
  await page.getByRole('button', { name: 'Cancel' }).click()
  await expect.element(page.getByRole('dialog')).not.toBeInTheDocument()
  const onEnd = vi.fn()
  const link = normalizeAnnotation({ type: 'hyperlink', geometry: rectToPath(makeRect(10, 10, 50, 50)) })
  // With onEnd, the tool reports the result to the caller instead of saving a link.
  setLinkAreaChoice({ link, pageKey: SAMPLE_PAGE, closeMessage: vi.fn(), onEnd })
  // A click is shorter than the least drag, so it neither draws an area nor ends the wait.
  await realInput.click([300, 300])
  expect(getLinkAreaChoice()).not.toBeNull()
  await userEvent.keyboard('{Escape}')
  // One call without arguments means given up; a finished choice would pass the address.
  expect([getLinkAreaChoice(), onEnd.mock.calls]).toEqual([null, [[]]])
})

test('Escape ends the wait for an area, and only then puts the tool away', async () => {
  await chooseArea()
  await userEvent.keyboard('{Escape}')
  expect([getLinkAreaChoice(), getState().canvasCurrentTool]).toEqual([null, 'hyperlink'])
  // Nothing waits any more, so this Escape is left to the tool's usual handling.
  await userEvent.keyboard('{Escape}')
  expect([links(), getState().canvasCurrentTool]).toEqual([[], 'pan'])
})
