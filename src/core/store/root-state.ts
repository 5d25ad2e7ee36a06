// Types alone stand here, so that the store's modules and the owners of its keys form no circle. Each owner adds what it
// keeps and offers by declaration:
//
//   declare module '@/core/store/root-state' {
//     interface RootState { zoom: Zoom }
//     interface Intents { zoomSet: (zoom: Zoom) => void }
//   }

/** Everything that the store holds, by root key. The key of a slice is optional: it is absent until its first action. */
export interface RootState {
  /** Bookkeeping of the saved state: whether it has been loaded. */
  _persist?: { version: number; rehydrated: boolean }
}

/** The named operations that any module may call without importing their owner. */
// biome-ignore lint/suspicious/noEmptyInterface: filled by declaration
export interface Intents {}

/** Arguments of the central actions that have no intent of their name, or whose handler takes others than the intent. */
// biome-ignore lint/suspicious/noEmptyInterface: filled by declaration
export interface CentralActions {}
