declare global {
  interface WindowEventMap {
    /** A tool has begun a gesture on a page. */
    onPageToolStart: CustomEvent
    onPageToolStop: CustomEvent
    /** Whether markups are being moved or reshaped */
    annotationsTransforming: CustomEvent<boolean>
  }
}

export const tellPageToolStart = () => window.dispatchEvent(new CustomEvent('onPageToolStart'))
export const tellPageToolStop = () => window.dispatchEvent(new CustomEvent('onPageToolStop'))
export const tellAnnotationsTransforming = (isTransforming: boolean) =>
  window.dispatchEvent(new CustomEvent('annotationsTransforming', { detail: isTransforming }))

/** As browsers report a pen that is turned round */
export const isEraserEnd = ({ button, buttons }: Pick<PointerEvent, 'button' | 'buttons'>): boolean =>
  button === 5 && buttons === 32
