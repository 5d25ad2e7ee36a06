import type { ComponentProps, MouseEvent } from 'react'
import { Link, useLocation } from 'react-router'
import { getHistory } from '@/core/navigation/browser-history'

export interface RouterLinkProps extends ComponentProps<typeof Link> {
  /** Steps to go back in the history instead of following `to`; true is one step. */
  back?: number | boolean
}

type LocationState = { transient?: boolean } | null

/** A link to a screen. From a screen that is only passed through, it replaces that screen in the history. */
export function RouterLink({ replace = false, back, onClick, ...rest }: RouterLinkProps) {
  const { state } = useLocation()
  const isTransient = Boolean((state as LocationState)?.transient)
  function goBack(event: MouseEvent<HTMLAnchorElement>) {
    event.preventDefault()
    event.stopPropagation()
    getHistory().go(typeof back === 'number' ? -back : -1)
  }
  return <Link replace={replace || isTransient} onClick={back ? goBack : onClick} {...rest} />
}
RouterLink.displayName = 'RouterLink'
