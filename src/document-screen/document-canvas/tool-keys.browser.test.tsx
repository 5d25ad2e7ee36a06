import { beforeEach, expect, test, vi } from 'vitest'
import { userEvent } from 'vitest/browser'
import { selectCurrentTool, setCurrentTool } from '@/canvas/toolbox/current-tool'
import { onSamplePage, SampleToolPage } from '@/canvas/tools/sample-tool-page'
import { dispatch, getState } from '@/core/store/access'
import { getCurrentUserId } from '@/core/user/current-user'
import { addDocument, changeDocument } from '@/documents/store/documents-slice'
import { setHiddenUsers, setHideAnnotations } from '@/documents/store/viewer-state'
import { find, mount } from '@/ui/kit/mount'
import { realInput } from '@/ui/kit/real-input'
import { usePanKey } from './pan-key'
import { usePenEraser } from './pen-eraser'
import { useToolRights } from './tool-rights'

function Keys() {
  useToolRights({ documentId: 'plan' })
  usePanKey()
  usePenEraser()
  return (
    <>
      <input />
      <button type="button">Press</button>
    </>
  )
}

beforeEach(() => {
  addDocument({ id: 'plan', title: 'Plan' })
  changeDocument('plan', { role: 'owner' })
  dispatch(setCurrentTool('ink'))
  mount(<Keys />)
})

const tool = () => selectCurrentTool(getState())

function space(type: 'keydown' | 'keyup', at: number) {
  const event = new KeyboardEvent(type, { code: 'Space', key: ' ', bubbles: true, cancelable: true })
  Object.defineProperty(event, 'timeStamp', { value: at })
  document.body.dispatchEvent(event)
  return tool()
}

test('a tap on Space changes between the hand and the tool before; held, it lends the hand', () => {
  expect([space('keydown', 0), space('keyup', 200)]).toEqual(['pan', 'pan'])
  expect([space('keydown', 1000), space('keyup', 1100)]).toEqual(['ink', 'ink'])
  expect([space('keydown', 2000), space('keydown', 2100), space('keyup', 2500)]).toEqual(['pan', 'pan', 'ink'])
})

test('Space brings no pen back to who may only read by now', async () => {
  space('keydown', 0)
  space('keyup', 100)
  changeDocument('plan', { role: 'reader' })
  space('keydown', 1000)
  space('keyup', 1100)
  await vi.waitFor(() => expect(tool()).toBe('select'))
})

test.each<[string, (isHidden: boolean) => void]>([
  ['all markups are', setHideAnnotations],
  ['their own markups are', (isHidden) => setHiddenUsers(isHidden ? [getCurrentUserId(getState())] : [])],
])('nobody draws what they would not see while %s hidden', async (_, hide) => {
  hide(true)
  await vi.waitFor(() => expect(tool()).toBe('select'))
  hide(false)
})

test('Space writes in a field and presses a button that the keyboard has reached', async () => {
  await userEvent.click(find('input'))
  await userEvent.keyboard('a b')
  expect([find<HTMLInputElement>('input').value, tool()]).toEqual(['a b', 'ink'])
  const onClick = vi.fn()
  find('button').addEventListener('click', onClick)
  await userEvent.keyboard('{Tab} ')
  expect([onClick.mock.calls.length, tool()]).toEqual([1, 'ink'])
})

test('Space goes on lending the hand once a page was pressed, which has the focus then', async () => {
  mount(
    <div style={{ width: 300, height: 300 }}>
      <SampleToolPage toolId="ink" />
    </div>,
  )
  await realInput.click(onSamplePage([300, 400]))
  expect(document.activeElement?.closest('[data-page]')).toBeTruthy()
  await userEvent.keyboard(' ')
  expect(tool()).toBe('pan')
})

const point = (type: string, pointerId: number, isEraser = false) =>
  document.body.dispatchEvent(
    new PointerEvent(type, { pointerId, bubbles: true, ...(isEraser && { button: 5, buttons: 32 }) }),
  )

test('a pen that is turned round erases until it is lifted itself', async () => {
  point('pointerdown', 1, true)
  expect(tool()).toBe('eraser')
  point('pointerdown', 2)
  point('pointerup', 2)
  point('pointerup', 1)
  point('pointerdown', 1, true)
  expect(tool()).toBe('eraser')
  point('pointerup', 1)
  await vi.waitFor(() => expect(tool()).toBe('ink'))
})
