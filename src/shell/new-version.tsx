import { isReleaseReplaced } from '@/core/async/load-part'
import { SECOND_MS } from '@/core/values/numbers'
import { Button } from '@/ui/kit/button/button'
import { messageInfo } from '@/ui/toasts/toasts-slice'

const PAUSE_MS = 600 * SECOND_MS

function tellNewVersion(): void {
  const text = 'A new version of Quillory PDF is available, click here to reload'
  messageInfo(
    <Button size={null} className="text-left text-inherit" onClick={() => window.location.reload()}>
      {text}
    </Button>,
    { messageId: 'new version', timeout: 'none' },
  )
}

/**
 * People leave the application open for days: whoever comes back to it hears of a new release, once. So does whoever asks
 * for something that went with the old one.
 */
export function watchForNewVersion(): void {
  let asked = Date.now()
  const ask = async () => {
    asked = Date.now()
    if (!(await isReleaseReplaced())) return
    document.removeEventListener('visibilitychange', askAtTimes)
    tellNewVersion()
  }
  const askAtTimes = () => {
    if (document.visibilityState === 'visible' && Date.now() - asked > PAUSE_MS) void ask()
  }
  document.addEventListener('visibilitychange', askAtTimes)
  window.addEventListener('vite:preloadError', ask)
}
