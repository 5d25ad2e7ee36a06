import { useEffect } from 'react'
import { getIsCurrentUserAnonymous, signupAction } from '@/account/profile'
import { replaceLocation, useSearchParam } from '@/core/navigation/browser-history'
import { rootRoute } from '@/core/navigation/routes'
import { appConfig } from '@/core/platform/environment'
import { dispatch, useStoreSelector } from '@/core/store/access'
import { wordsOf } from '@/core/values/text'
import { Splash } from '../splash'

const APP_SCHEME = 'com-quillory:'

/** Anybody can write a link that begins at this page: it may lead on to here, to our applications and to known hosts. */
export function allowedTarget(address: string | null, { redirectHosts } = appConfig): URL | undefined {
  if (!address || !URL.canParse(address, window.location.origin)) return undefined
  const url = new URL(address, window.location.origin)
  const isKnown =
    url.origin === window.location.origin ||
    url.protocol === APP_SCHEME ||
    (url.protocol === 'https:' && wordsOf(redirectHosts).includes(url.host))
  return isKnown ? url : undefined
}

function goOn(url: URL | undefined): void {
  if (!url) replaceLocation(rootRoute())
  else if (url.origin === window.location.origin) replaceLocation(url.pathname + url.search + url.hash)
  else window.location.replace(url)
}

/** From other sites to a page for people with an account, who may have to make one first */
export function ExternalRedirect() {
  const address = useSearchParam('redirectUrl')
  const isAnonymous = useStoreSelector(getIsCurrentUserAnonymous)
  useEffect(() => {
    const url = allowedTarget(address)
    if (!isAnonymous) return goOn(url)
    // Blanks part the values that the server gets.
    const acrValues = url && { appredirecturl: encodeURIComponent(url.href) }
    void dispatch(signupAction(acrValues && { acrValues })).then(() => goOn(undefined))
  }, [address, isAnonymous])
  return <Splash />
}
