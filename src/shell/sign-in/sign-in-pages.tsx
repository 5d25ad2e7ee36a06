import { useEffect, useState } from 'react'
import { Navigate } from 'react-router'
import { requireProfileAction, signinAction, signupAction } from '@/account/profile'
import { SignInButtons } from '@/account/sign-in-buttons'
import { replaceLocation, useSearchParam } from '@/core/navigation/browser-history'
import { rootRoute, signinRoute, signinStartRoute } from '@/core/navigation/routes'
import { dispatch, getState } from '@/core/store/access'
import { isSignedIn } from '@/core/user/current-user'
import { readAnonymousCredentials } from '@/services/session/anonymous-account'
import { completeSignInRedirect, takeAuthRedirectData } from '@/services/session/web-session'
import { signOut } from '@/services/sign-in'
import { LogoWatermark } from '@/ui/icons/logo'
import { askUser } from '@/ui/kit/dialog/ask-user'
import { RouterLink } from '@/ui/kit/link'
import { messageSuccess } from '@/ui/toasts/toasts-slice'
import { beginAnew, noteLeftSession } from '../auth-gate/auth-gate'
import { claimAnonymousAccount } from '../auth-gate/claim-account'
import { finishWorkEverywhere } from '../auth-gate/finish-work'
import { forgetAccount, isAccountDeleted } from '../auth-gate/forget-account'
import { Splash } from '../splash'
import { findWaitingWork } from '../waiting-work'

/** Where signing in has led nowhere: what happened, and the ways on */
function SignInAgain({ children }: { readonly children: string }) {
  return (
    <main className="flex size-full flex-col items-center justify-center gap-5 bg-back-100 p-6 text-center text-fore-100">
      <LogoWatermark width={150} />
      <p className="max-w-sm">{children}</p>
      <SignInButtons options={{ noRedirect: true }} />
      <RouterLink to={rootRoute()} className="text-sm text-fore-200 underline underline-offset-2">
        Go on without an account
      </RouterLink>
    </main>
  )
}

/** The identity server sends people back to here. */
export function SigninCallback() {
  const [hasFailed, setFailed] = useState(false)
  useEffect(() => {
    completeSignInRedirect()
      .catch((failure) => {
        console.error('Signing in failed', failure)
        // Whoever comes back to this page by the browser's button is signed in already.
        if (!isSignedIn(getState())) throw failure
      })
      .then(
        // Anew: another account may have been here before, and what it has left must go first.
        () => window.location.replace(signinRoute()),
        () => setFailed(true),
      )
  }, [])
  if (!hasFailed) return <Splash>Authenticating</Splash>
  return <SignInAgain>Oops, we couldn't authenticate you right now, please try again</SignInAgain>
}

/** Takes along what somebody did as a guest, then leads back to where they were. */
export function ClaimDocuments() {
  useEffect(() => {
    const { external, redirect } = takeAuthRedirectData()
    if (external && window.opener) {
      ;(window.opener as Window).postMessage({ type: 'onSignedIn', status: 'done' }, '*')
      window.close()
    }
    const goOn = () => replaceLocation(redirect ?? rootRoute())
    if (!isSignedIn(getState())) return goOn()
    takeGuestAlong()
      .catch((failure) => console.error('Taking along what a guest has done failed', failure))
      .finally(goOn)
  }, [])
  return <Splash>{readAnonymousCredentials() ? 'Claiming documents' : undefined}</Splash>
}

async function takeGuestAlong(): Promise<void> {
  const { requestGuestToolbarSync } = await import('@/canvas/toolbox/toolbar-sync')
  requestGuestToolbarSync(true)
  await claimAnonymousAccount()
}

function StartPage({ start }: { readonly start: typeof signinAction }) {
  const isExternal = useSearchParam('external') !== null
  const [isBack, setBack] = useState(false)
  useEffect(() => {
    // Unless something goes wrong, the browser leaves the page.
    const left = dispatch(start({ noRedirect: true, ...(isExternal && { redirectData: { external: true } }) }))
    // Inside the desktop application, the page stays.
    void left.finally(() => (isSignedIn(getState()) ? replaceLocation(rootRoute()) : setBack(true)))
  }, [isExternal, start])
  return isBack ? <SignInAgain>Keep your documents safe, and have them on every device</SignInAgain> : <Splash />
}

export const SigninStart = () => <StartPage start={signinAction} />
export const SignupStart = () => <StartPage start={signupAction} />

/** As long as somebody waits for the last changes before they are asked */
const MOST_MS_TO_SEND = 5000

async function signOutNow(): Promise<void> {
  noteLeftSession()
  await signOut(forgetAccount)
    .catch((failure) => console.error('Telling the server of a sign-out failed', failure))
    .finally(beginAnew)
}

/** Accounts are managed in the settings; older mails still lead here. */
export const AccountManage = () => <Navigate to={rootRoute()} replace />

export function SigninOut() {
  const [isAsked, setAsked] = useState(false)
  useEffect(() => {
    async function leave(): Promise<void> {
      await finishWorkEverywhere().catch((failure) => console.warn('Saving before signing out failed', failure))
      const isDeleted = isAccountDeleted()
      const unsent = await findWaitingWork(MOST_MS_TO_SEND)
      // What waits for an account that is deleted can't be sent any more, and documents stay on the device.
      if (unsent.length > 0 && !(await isDeleted)) {
        setAsked(true)
        const isSure = await askUser({
          title: 'Not everything is saved yet',
          description: unsent.join(' '),
          confirmText: 'Sign out',
          cancelText: 'Stay signed in',
          color: 'primary',
        })
        if (!isSure) return replaceLocation(rootRoute())
        setAsked(false)
      }
      await signOutNow()
    }
    void leave()
  }, [])
  return <Splash>{isAsked ? undefined : 'Logging you out...'}</Splash>
}

/** From the mail that asks whether an address is somebody's. The server has already heard the answer. */
export function EmailVerified() {
  useEffect(() => {
    if (!isSignedIn(getState())) {
      replaceLocation(signinStartRoute())
      return
    }
    dispatch(requireProfileAction()).then(
      () => messageSuccess('Your e-mail address is confirmed.'),
      (failure) => console.warn('Fetching the profile failed', failure),
    )
    replaceLocation(rootRoute())
  }, [])
  return <Splash />
}
