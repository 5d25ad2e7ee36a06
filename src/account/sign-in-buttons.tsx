import { dispatch } from '@/core/store/access'
import { Button } from '@/ui/kit/button/button'
import { cx } from '@/ui/style/class-names'
import { signinAction, signupAction } from './profile'

interface SignInButtonsProps {
  /** Whoever comes back then isn't led to this page again. */
  readonly noRedirect?: boolean
  readonly className?: string
}

/** For guests: the way into an account they have, and to a new one */
export function SignInButtons({ noRedirect = false, className }: SignInButtonsProps) {
  const look = 'h-control rounded-md px-3 text-sm font-medium'
  return (
    <div className={cx('flex shrink-0 items-center gap-1.5', className)}>
      <Button size={null} className={look} onClick={() => dispatch(signinAction({ noRedirect }))}>
        Sign in
      </Button>
      <Button
        size={null}
        outline
        color="primary"
        className={look}
        onClick={() => dispatch(signupAction({ noRedirect }))}
      >
        Create account
      </Button>
    </div>
  )
}
