import { newId } from '../values/ids'

/** What a page has, and a worker lacks */
interface PageAddress {
  readonly location?: { readonly href: string }
  readonly history?: { readonly state: unknown; replaceState(state: unknown, unused: string, address: URL): void }
}

/**
 * Staff who help somebody open a page in that person's account, by a link that holds a token for it. Such a page is a
 * visit: it keeps nothing, neither on the device nor for a reload, and shares nothing with other tabs, which belong to
 * whoever is signed in there.
 */
function takeToken(): string | null {
  const { location, history } = globalThis as PageAddress
  if (!location || !history) return null
  const address = new URL(location.href)
  const token = address.searchParams.get('qltoken')
  if (token === null) return null
  address.searchParams.delete('qltoken')
  // At once: whatever reports or logs later names the page's address.
  history.replaceState(history.state, '', address)
  return token || null
}

/** Null on all other pages */
export const visitToken = takeToken()

const ownPart = visitToken ? ` of visit ${newId()}` : ''

/** The name of a channel or lock that tabs share; that of a visit is its own. */
export const sharedName = (name: string): string => name + ownPart
