let catcher: HTMLInputElement | undefined

/** Whoever asks for a field by a key types at once: until it has come with its panel, the letters would choose tools. */
export function catchEarlyTyping(): void {
  catcher?.remove()
  catcher = document.createElement('input')
  catcher.tabIndex = -1
  catcher.setAttribute('aria-hidden', 'true')
  catcher.style.cssText = 'position:fixed;top:0;left:0;width:1px;height:1px;opacity:0;pointer-events:none'
  catcher.addEventListener('blur', ({ currentTarget }) => (currentTarget as HTMLInputElement).remove(), { once: true })
  document.body.append(catcher)
  catcher.focus({ preventScroll: true })
}

/** Whether somebody types already */
export const hasEarlyTyping = (): boolean => catcher?.isConnected === true

/** What was typed before the field was there */
export function takeEarlyTyping(): string {
  const text = catcher?.isConnected ? catcher.value : ''
  catcher = undefined
  return text
}
