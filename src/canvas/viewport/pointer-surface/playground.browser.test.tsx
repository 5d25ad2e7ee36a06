import { type ComponentType, Fragment, type PropsWithChildren, startTransition, useEffect, useState } from 'react'
import { beforeEach, expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { pageDimensionsFromCrop } from '@/annotations/page-dimensions'
import { storeAccessor } from '@/core/store/access'
import { setUserLocalSetting } from '@/core/user/current-user'
import { drag, mount } from '@/ui/kit/mount'
import { realInput } from '@/ui/kit/real-input'
import { Graphics } from '../../graphics/graphics'
import type { PlaygroundGestureEvent } from './gesture-events'
import type { ClickOptions, DragOptions } from './gestures'
import { Playground, useDragAndDrop, usePointerSurface, useQuickClick } from './playground'
import type { PointerSurfaceProps } from './pointer-surface'

beforeEach(() => page.viewport(1000, 700))

// Turned once, so that a mistake between the displayed page and its own space shows.
const dimensions = pageDimensionsFromCrop([0, 400, 200, 0], 90)
interface ToolProps extends Partial<PointerSurfaceProps> {
  click?: ClickOptions
  drag?: DragOptions
  heard: Record<
    'click' | 'move' | 'commit' | 'cancel',
    (at?: readonly number[], event?: PlaygroundGestureEvent) => void
  >
}

const placeOf = (event?: PlaygroundGestureEvent) => event && [Math.round(event.x), Math.round(event.y)]

function Tool({ click, drag, heard, ...props }: ToolProps) {
  const surface = usePointerSurface({ dimensions, ...props })
  useQuickClick(surface, (event) => heard.click(placeOf(event)), click)
  const begin = () => ({
    move: (event: PlaygroundGestureEvent) => heard.move(placeOf(event), event),
    commit: (event?: PlaygroundGestureEvent) => heard.commit(placeOf(event)),
    cancel: () => heard.cancel(),
  })
  useDragAndDrop(surface, begin, drag)
  return <Playground surface={surface} dimensions={dimensions} />
}

/** The page lies in the upper left corner, at twice its size. */
function open(props: Omit<ToolProps, 'heard'> = {}, Around: ComponentType<PropsWithChildren> = Fragment) {
  const heard = { click: vi.fn(), move: vi.fn(), commit: vi.fn(), cancel: vi.fn() }
  mount(
    <Graphics
      dimensions={dimensions}
      pageIndex={3}
      style={{ width: 400, transform: 'scale(2)', transformOrigin: '0 0' }}
    >
      <Around>
        <Tool {...props} heard={heard} />
      </Around>
    </Graphics>,
  )
  return heard
}

/** Sent together: on a busy machine, it would become a long press. */
const press = (...path: [readonly [number, number], ...(readonly [number, number])[]]) =>
  Promise.all([
    realInput.mouse('down', path[0]),
    ...path.slice(1).map((at) => realInput.mouse('move', at)),
    realInput.mouse('up', path.at(-1) ?? path[0]),
  ])

test('a click gives its place on the page, also when the hand trembles, but not when it closes a menu', async () => {
  const { click } = open()
  await press([200, 100], [202, 102])
  expect(click.mock.calls).toEqual([[[51, 101]]])
  await press([200, 100], [204, 100])
  const menu = document.body.appendChild(document.createElement('i'))
  menu.dataset.contextMenu = ''
  await press([200, 100])
  expect(click).toHaveBeenCalledOnce()
})

test('a drag ends with its last place on the page, or without a result when it was too short', async () => {
  const { move, commit, cancel } = open({ drag: { minDelta: 6 } })
  await press([200, 100], [206, 100])
  expect([commit.mock.calls, cancel.mock.calls.length]).toEqual([[], 1])
  await press([200, 100], [300, 120], [900, 120])
  expect(commit.mock.calls).toEqual([[[60, 400]]])
  expect(move.mock.calls.at(-1)?.[1]).toMatchObject({ isOutOfBounds: true, pageIndex: null })
  await press([200, 100], [300, 120], [300, -50])
  expect(commit.mock.calls.at(1)).toEqual([[0, 150]])
  // As Firefox tells of it
  await realInput.mouse('down', [200, 100])
  await realInput.mouse('move', [300, 120])
  document.dispatchEvent(new PointerEvent('pointerup', { pointerId: 1, clientX: 300, clientY: -50 }))
  expect(commit).toHaveBeenCalledTimes(3)
  await realInput.mouse('up', [300, 120])
})

test.each([
  ['Escape', '{Escape}', 'keyup', 0],
  // That of Ctrl itself
  ['Undo', '{Control>}z{/Control}', 'keydown', 1],
])('%s cancels a drag and does nothing else', async (_, keys, type, heard) => {
  const { commit, cancel } = open({ drag: { minDelta: 6 } })
  const others = vi.fn()
  document.addEventListener(type, others)
  await realInput.mouse('down', [200, 100])
  await realInput.mouse('move', [300, 100])
  await userEvent.keyboard(keys)
  await realInput.mouse('up', [300, 100])
  expect([commit.mock.calls.length, cancel.mock.calls.length, others.mock.calls.length]).toEqual([0, 1, heard])
  document.removeEventListener(type, others)
})

test.each([
  ['on the page', [400, 200]],
  ['beside it', [900, 500]],
] as const)('a second finger %s ends what the first one began', async (_, second) => {
  const { commit, cancel, click } = open({ drag: { minDelta: 6 } })
  await realInput.touch('start', [200, 100])
  await realInput.touch('move', [260, 100])
  await realInput.touch('start', [260, 100], second)
  await realInput.touch('end')
  expect([commit.mock.calls.length, cancel.mock.calls.length, click.mock.calls.length]).toEqual([0, 1, 0])
})

test.each([
  ['on the pad', [100, 150]],
  ['beside it', [900, 500]],
] as const)('a thumb that rests %s keeps nobody from signing', async (_, thumb) => {
  const { commit } = open({ drag: { minDelta: 6 }, forceAllowTouch: true })
  document.body.style.touchAction = 'none'
  await realInput.touch('start', thumb)
  await realInput.touch('start', thumb, [200, 100])
  await realInput.touch('move', thumb, [300, 120])
  // It grips anew while the finger draws.
  await realInput.touch('end', thumb)
  await realInput.touch('start', thumb)
  await realInput.touch('end')
  document.body.style.touchAction = ''
  expect(commit.mock.calls).toEqual([[[60, 150]]])
})

test('another finger on the pad takes nothing from a stroke that is under way', async () => {
  const { commit } = open({ drag: { minDelta: 6 }, forceAllowTouch: true })
  document.body.style.touchAction = 'none'
  await realInput.touch('start', [200, 100])
  await realInput.touch('move', [300, 120])
  // The system has taken a thumb away, which then grips anew.
  document.dispatchEvent(new PointerEvent('pointercancel', { pointerId: 99 }))
  await realInput.touch('start', [300, 120], [100, 150])
  await realInput.touch('end')
  document.body.style.touchAction = ''
  expect(commit.mock.calls).toEqual([[[60, 150]]])
})

test('nothing around the page is selected while something is drawn', async () => {
  open()
  const isKept = () => !document.body.dispatchEvent(new Event('selectstart', { bubbles: true, cancelable: true }))
  await realInput.mouse('down', [200, 100])
  const whilePressed = isKept()
  await realInput.mouse('up', [200, 100])
  expect([whilePressed, isKept()]).toEqual([true, false])
})

test('letting go after a long press is no click', async () => {
  const onLongPress = vi.fn()
  const { click } = open({ onLongPress })
  await realInput.mouse('down', [200, 100])
  await vi.waitFor(() => expect(onLongPress).toHaveBeenCalledOnce())
  await realInput.mouse('up', [200, 100])
  expect(click).not.toHaveBeenCalled()
})

test('where only pens draw, a finger begins nothing, but held still it still asks for the menu', async () => {
  storeAccessor.dispatch(setUserLocalSetting('drawMode', 'pen'))
  const onLongPress = vi.fn()
  const { click } = open({ onLongPress })
  await realInput.touch('start', [200, 100])
  await vi.waitFor(() => expect(onLongPress).toHaveBeenCalledOnce())
  await realInput.touch('end')
  expect(click).not.toHaveBeenCalled()
  storeAccessor.dispatch(setUserLocalSetting('drawMode', undefined))
})

/** As pages come into view: drawn when the browser has time for it */
function Later({ children }: PropsWithChildren) {
  const [isTime, setIsTime] = useState(false)
  useEffect(() => startTransition(() => setIsTime(true)), [])
  return isTime && children
}

test('a page is drawn on from the moment on which its tool is there, however busy the machine is', async () => {
  const isDrawnOn = new Promise<void>((resolve) => {
    new MutationObserver((_, observer) => {
      const layer = document.querySelector('[data-playground]')
      if (!layer) return
      observer.disconnect()
      drag(layer, [
        [100, 50],
        [150, 50],
        [200, 60],
      ])
      resolve()
    }).observe(document.body, { childList: true, subtree: true })
  })
  const { commit } = open({ drag: { minDelta: 6 } }, Later)
  await isDrawnOn
  expect(commit).toHaveBeenCalledOnce()
})

test('a modifier key lets the tool look again at the pointer that stays', async () => {
  const { move } = open()
  await realInput.mouse('down', [200, 100])
  await realInput.mouse('move', [300, 100])
  await userEvent.keyboard('{Shift>}')
  expect(move.mock.lastCall).toMatchObject([[50, 150], { shiftKey: true, pageIndex: 3 }])
  await userEvent.keyboard('{/Shift}')
  expect(move.mock.lastCall).toMatchObject([[50, 150], { shiftKey: false }])
  await realInput.mouse('up', [300, 100])
})
