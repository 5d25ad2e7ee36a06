import { createContext, type ReactNode, type RefCallback, useContext, useMemo, useState } from 'react'
import { useResizeObserverRef } from '@/core/hooks/elements'

interface SidePanelState {
  readonly panelKey: string | undefined
  /** Somebody has just opened it: it didn't come with the document, nor from beside another panel. */
  readonly isAskedFor: boolean
  /** Where the panel's header takes in what fits beside its title */
  readonly headerSlot: HTMLElement | null
  readonly setHeaderSlot: (element: HTMLElement | null) => void
  /** Watches the width of the element that gets it. */
  readonly measureContainerRef: RefCallback<HTMLElement>
  /** Zero until it was measured, like the next one */
  readonly containerWidth: number
  /** What the title and the buttons take of the header */
  readonly headerConsumedWidth: number
  readonly setHeaderConsumedWidth: (width: number) => void
}

const nothing = () => undefined

const SidePanelContext = createContext<SidePanelState>({
  panelKey: undefined,
  isAskedFor: true,
  headerSlot: null,
  setHeaderSlot: nothing,
  measureContainerRef: nothing,
  containerWidth: 0,
  headerConsumedWidth: 0,
  setHeaderConsumedWidth: nothing,
})

/** Which panel a component stands in, and how much room there is */
export const useSidePanel = (): SidePanelState => useContext(SidePanelContext)

interface SidePanelProviderProps {
  readonly panelKey: string
  readonly isAskedFor: boolean
  readonly children?: ReactNode
}

export function SidePanelProvider({ panelKey, isAskedFor: isAskedForNow, children }: SidePanelProviderProps) {
  const [isAskedFor] = useState(isAskedForNow)
  const [headerSlot, setHeaderSlot] = useState<HTMLElement | null>(null)
  const [containerWidth, setContainerWidth] = useState(0)
  const [headerConsumedWidth, setHeaderConsumedWidth] = useState(0)
  const measureContainerRef = useResizeObserverRef<HTMLElement>(([entry]) => {
    if (entry) setContainerWidth(entry.contentRect.width)
  })
  const value = useMemo(
    () => ({
      panelKey,
      isAskedFor,
      headerSlot,
      setHeaderSlot,
      measureContainerRef,
      containerWidth,
      headerConsumedWidth,
      setHeaderConsumedWidth,
    }),
    [panelKey, isAskedFor, headerSlot, measureContainerRef, containerWidth, headerConsumedWidth],
  )
  return <SidePanelContext value={value}>{children}</SidePanelContext>
}
