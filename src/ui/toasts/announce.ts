/** The region has to be empty for so long, or a screen reader takes no notice of what comes. */
const SILENCE_MS = 100
/** Gone soon, so that nobody comes upon it who reads on from the end of the page. */
const GONE_MS = 5000

let region: HTMLElement | undefined
let timer: ReturnType<typeof setTimeout> | undefined

function write(text: string, next?: () => void, wait?: number): void {
  if (region) region.textContent = text
  clearTimeout(timer)
  timer = next && setTimeout(next, wait)
}

/**
 * A screen reader says it when it has finished its sentence; nobody sees it. For what others see by themselves has
 * happened: a message on the screen is said anyway. Of several at once, the last one counts.
 */
export function announce(text: string): void {
  if (!region?.isConnected) {
    region = document.createElement('div')
    region.role = 'status'
    region.ariaLive = 'polite'
    region.className = 'sr-only'
    document.body.append(region)
  }
  write('', () => write(text, () => write(''), GONE_MS), SILENCE_MS)
}
