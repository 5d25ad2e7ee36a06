import { UnexpectedError } from '../errors'

/** Loads a provider's client script; `configure` may set further attributes before it starts. */
export function loadScript(address: string, configure?: (script: HTMLScriptElement) => void): Promise<void> {
  return new Promise((resolve, reject) => {
    const script = document.createElement('script')
    script.src = address
    script.onload = () => resolve()
    script.onerror = () => reject(new UnexpectedError('A script could not be loaded.').withData({ address }))
    configure?.(script)
    document.head.append(script)
  })
}
