import type { LazyPart } from '@/core/async/load-part'
import { matchesPath } from '@/core/navigation/routes'
import type { RootState } from '@/core/store/root-state'
import { getCurrentUser, isStaff } from '@/core/user/current-user'
import type { HeaderPlace } from '@/sharing/header/header'

export interface ScreenProps {
  /** What the route's open places hold in the address */
  readonly params: Readonly<Record<string, string | undefined>>
}

const AUDIENCES = {
  /** Guests, too */
  everyone: () => true,
  /** In development there is often no account to sign in with, so there their pages are open. */
  staff: (state: RootState) => import.meta.env.DEV || isStaff(getCurrentUser(state)),
}

export interface ScreenRow {
  /** As the router writes it: "/tools/:name" */
  readonly route: string
  /** Also shown for every address below the route */
  readonly isPrefix?: boolean
  readonly audience: keyof typeof AUDIENCES
  readonly Screen: LazyPart<ScreenProps>
  /** The frame around a document is dark whatever the user chose; a page that shows both themes brings its own root. */
  readonly theme?: 'dark' | 'own'
  /** Where the screen stands in the header above it; without it, there is none */
  readonly header?: HeaderPlace
  /** As soon as another screen is shown: most users go there next, or need it without a connection. */
  readonly isFetchedAhead?: boolean
}

export const findScreen = (screens: readonly ScreenRow[], location: { readonly pathname: string }) =>
  screens.find(({ route, isPrefix }) => matchesPath(location, route, { exact: !isPrefix }))

/** The screen of an address. To whoever may not see it, it isn't there. */
export const selectScreen =
  (screens: readonly ScreenRow[], location: { readonly pathname: string }) =>
  (state: RootState): ScreenRow | undefined =>
    findScreen(
      screens.filter(({ audience }) => AUDIENCES[audience](state)),
      location,
    )
