import { useEffect, useEffectEvent } from 'react'
import { createPortal } from 'react-dom'
import { Link } from 'react-router'
import { renewForAsker } from '@/core/async/load-part'
import { tellUser } from '@/core/storage/tell-user'
import { navigate } from '../composer/navigation'
import { LogoWatermark } from '../icons/logo'
import { useBackButtonHandler } from '../kit/back-button'
import { Button } from '../kit/button/button'
import { cx } from '../style/class-names'
import { FailureView } from './failure-view'

export interface FallbackProps {
  /** Forgets the failure and draws again what had failed. */
  resetError: () => void
  /** Outside the router there are no links: the way home loads the page again. */
  withoutRouter?: boolean | undefined
  /** What failed is only its way here. */
  isPartMissing?: boolean | undefined
  /** Takes away what has failed. */
  onFail?: (() => void) | undefined
}

/** In place of a dialog, which closes again: the screen below it stays. */
export function ClosingFallback({ resetError, isPartMissing = false, onFail }: FallbackProps) {
  const close = useEffectEvent((advice: string) => {
    tellUser(`This could not be opened. ${advice}`, 'open a dialog')
    onFail?.()
    resetError()
  })
  useEffect(() => {
    if (!isPartMissing) return close('Load the page again before you try anew: your work is safe.')
    void renewForAsker().then((isOldPage) =>
      close(
        isOldPage
          ? 'It needs the new version of Quillory PDF: finish what you are doing, then load the page again.'
          : 'Check your connection, then try again: your work is safe.',
      ),
    )
  }, [isPartMissing])
  return null
}

/** Stands in for a part of a screen. */
export function SmallFallback({
  resetError,
  withoutRouter: _,
  isPartMissing = false,
  className,
  ...rest
}: FallbackProps & { className?: string }) {
  return (
    <div role="alert" className={cx('flex flex-col items-start bg-shade-100 p-4', className)} {...rest}>
      <h1 className="mb-0 text-lg text-shade-800">Oops! An error occured.</h1>
      <p className="mb-4 text-sm font-normal text-shade-700">
        {isPartMissing
          ? 'This part could not be fetched. It comes by itself as soon as the connection is back: your work is safe.'
          : 'Our engineers are hard at work to fix this issue.'}
      </p>
      <Button size="sm" shape="pill" color="danger" variant="plain" onClick={resetError}>
        Retry
      </Button>
    </div>
  )
}

/** Stands in for the whole application. */
export function FullFallback({ resetError, withoutRouter = false, isPartMissing = false }: FallbackProps) {
  function loadHome() {
    window.location.href = '/'
  }
  function goHome() {
    navigate('/')
    resetError()
  }
  useBackButtonHandler(withoutRouter ? loadHome : goHome)
  const home = { variant: 'plain', color: 'primary', shape: 'pill' } as const
  return createPortal(
    <div className="light fixed inset-0 z-[99999] bg-white">
      <FailureView
        icon={<LogoWatermark />}
        title={isPartMissing ? 'This screen could not be fetched' : "Oops! Something went wrong. We're so sorry."}
        description={
          isPartMissing && 'It opens by itself as soon as the connection to the server is back: your work is safe.'
        }
      >
        {withoutRouter ? (
          <Button {...home} onClick={loadHome}>
            Back to home
          </Button>
        ) : (
          <Button {...home} asChild onClick={resetError}>
            <Link to="/">Back to home</Link>
          </Button>
        )}
        <Button variant="outline" color="secondary" shape="pill" onClick={resetError}>
          Try again
        </Button>
      </FailureView>
    </div>,
    document.getElementById('app-root') ?? document.body,
  )
}
