import { createContext, useContext } from 'react'

/** The viewport's scale, refreshed when a move pauses; 1 outside a viewport. */
export const ViewportScaleContext = createContext(1)

/** For what keeps its size on the screen. */
export const useViewportScale = () => useContext(ViewportScaleContext)
