import { lazy, Suspense } from 'react'
import { useStoreSelector } from '@/core/store/access'
import { emailIsSuperUser, getCurrentUser } from '@/core/user/current-user'

const Showcase = lazy(() => import('./showcase-page'))

/** The showcase is for staff. In development there is often no account to sign in with, so there it is open. */
export function ShowcaseGate() {
  const email = useStoreSelector((state) => getCurrentUser(state).email)
  if (!import.meta.env.DEV && !emailIsSuperUser(email)) return null
  return (
    <Suspense fallback="Loading...">
      <Showcase />
    </Suspense>
  )
}
