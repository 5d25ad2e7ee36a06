import { dispatch } from '@/core/store/access'
import { Button } from '@/ui/kit/button/button'
import { cx } from '@/ui/style/class-names'
import { type StartOptions, signinAction, signupAction } from './profile'

interface SignInButtonsProps {
  readonly options?: StartOptions
  readonly className?: string
}

/** For guests: the way into an account they have, and to a new one */
export function SignInButtons({ options, className }: SignInButtonsProps) {
  const look = 'h-control rounded-md px-3 text-sm font-medium'
  return (
    <div className={cx('flex shrink-0 items-center gap-1.5', className)}>
      <Button size={null} className={look} onClick={() => dispatch(signinAction(options))}>
        Sign in
      </Button>
      <Button size={null} outline color="primary" className={look} onClick={() => dispatch(signupAction(options))}>
        Create account
      </Button>
    </div>
  )
}
