import { signinAction } from '@/account/profile'
import { delayResolve, singleFlight } from '@/core/async/calls'
import { dispatch } from '@/core/store/access'
import { SECOND_MS } from '@/core/values/numbers'
import { Button } from '@/ui/kit/button/button'
import { messageInfo } from '@/ui/toasts/toasts-slice'
import { finishWork } from './finish-work'

const ABOUT = { messageId: 'sign in', timeout: 'none' } as const
/** So long, requests wait for the browser to leave the page, instead of failing before the eyes of the user. */
const LEAVING_MS = 20 * SECOND_MS

/** The session is over: leads to the sign-in page, and from there back to this one. All that is here stays. */
export const signInAgain = singleFlight(async (): Promise<void> => {
  const start = () => dispatch(signinAction())
  messageInfo(
    <>
      Redirecting to login page...{' '}
      <Button size={null} variant="link" className="inline text-inherit" onClick={start}>
        Click here if not redirected automatically
      </Button>
    </>,
    ABOUT,
  )
  await finishWork().catch((failure) => console.error('Saving before signing in again failed', failure))
  await Promise.race([start(), delayResolve(undefined, LEAVING_MS)])
})
