import { type RefObject, useEffect, useRef } from 'react'
import { ICON_DEFINITIONS } from '@/ui/icons/icon-definitions'
import { QlIcon } from '@/ui/icons/ql-icon'
import { refreshDocumentListAction } from './list-model'

/** Pixels that a finger has to pull, and that the list gives way at most */
const ENOUGH = 140
const STRIP = 64

/** The scrolling list moves less than the finger: it feels held. */
const HOLD = 2.5

interface PullToRefreshProps {
  /** Has the list in it */
  readonly container: RefObject<HTMLElement | null>
}

/** Whoever pulls down the top of the list with a finger gets it anew. */
export function PullToRefresh({ container }: PullToRefreshProps) {
  const strip = useRef<HTMLDivElement>(null)
  useEffect(() => {
    const [box, indicator] = [container.current, strip.current]
    if (!box || !indicator) return
    const findList = () => box.querySelector<HTMLElement>('[role=listbox], [data-empty-list]')
    let start: number | undefined
    let pull = 0
    let isRefreshing = false

    function show(distance: number) {
      pull = distance
      const list = findList()
      if (list) {
        list.style.transform = distance ? `translateY(${Math.min(distance / HOLD, STRIP)}px)` : ''
        list.style.transition = distance ? '' : 'transform 150ms ease-out'
      }
      if (!indicator) return
      indicator.style.opacity = distance ? '1' : '0'
      indicator.style.setProperty('--turn', `${Math.min(distance / ENOUGH, 1) * 180}deg`)
    }
    function reset() {
      start = undefined
      isRefreshing = false
      indicator?.removeAttribute('data-refreshing')
      show(0)
    }
    const onStart = ({ touches }: TouchEvent) => {
      if (!isRefreshing && findList()?.scrollTop === 0 && touches.length === 1) start = touches[0]?.screenY
    }
    const onMove = (event: TouchEvent) => {
      if (start === undefined || isRefreshing) return
      const distance = (event.touches[0]?.screenY ?? start) - start
      if (distance <= 0 || findList()?.scrollTop) {
        if (pull) show(0)
        return
      }
      // The browser would load the whole page anew.
      event.preventDefault()
      show(distance)
    }
    const onEnd = () => {
      if (start === undefined || isRefreshing) return
      if (pull < ENOUGH) {
        reset()
        return
      }
      isRefreshing = true
      indicator.setAttribute('data-refreshing', '')
      refreshDocumentListAction().finally(reset)
    }
    const listeners = { touchstart: onStart, touchmove: onMove, touchend: onEnd, touchcancel: reset } as const
    for (const [name, listener] of Object.entries(listeners)) {
      box.addEventListener(name, listener as EventListener, { passive: false })
    }
    return () => {
      for (const [name, listener] of Object.entries(listeners)) box.removeEventListener(name, listener as EventListener)
    }
  }, [container])
  return (
    <div
      ref={strip}
      aria-hidden
      className="group/pull pointer-events-none absolute inset-x-0 top-0 flex h-16 items-center justify-center opacity-0 transition-opacity"
    >
      <span className="flex size-8 items-center justify-center rounded-full bg-back-100 text-primary-500 shadow-md">
        <QlIcon
          icon={ICON_DEFINITIONS.refresh}
          width={18}
          className="rotate-(--turn) group-data-refreshing/pull:animate-spin"
        />
      </span>
    </div>
  )
}
