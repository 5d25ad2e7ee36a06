import { signinAction, signupAction } from '@/account/profile'
import { appConfig } from '@/core/platform/environment'
import { dispatch } from '@/core/store/access'
import { LogoWatermark } from '@/ui/icons/logo'
import { Button } from '@/ui/kit/button/button'
import { translate } from '@/ui/messages/lookup'

/** On phones, documents come with an account. */
export const SignInGate = () => (
  <main className="flex size-full flex-col items-center bg-back-100 p-8 text-center text-fore-100">
    <LogoWatermark width={140} />
    <div className="my-auto flex max-w-sm flex-col items-center gap-4">
      <h1 className="font-bold text-3xl">
        Add{' '}
        <span className="relative whitespace-nowrap text-primary-500">
          Android
          <svg viewBox="0 0 100 8" fill="none" aria-hidden className="absolute inset-x-0 -bottom-2 w-full">
            <path
              d="M2 6C30 1 70 1 98 5"
              pathLength={1}
              strokeDasharray={1}
              strokeWidth={3}
              strokeLinecap="round"
              className="animate-[draw-line_600ms_ease-in-out_100ms_backwards] stroke-current"
            />
          </svg>
        </span>{' '}
        to your markup workflow
      </h1>
      <p className="text-fore-200">Log in or create an account to get started</p>
      <Button cta plain color="primary" shape="pill" className="mt-4" onClick={() => dispatch(signinAction())}>
        {translate('compulsory.modal.login.button')}
      </Button>
      <Button cta outline color="primary" shape="pill" onClick={() => dispatch(signupAction())}>
        {translate('compulsory.modal.createAccount.button')}
      </Button>
    </div>
    {appConfig.webUrl && <p className="text-fore-200 text-sm">For more info visit {new URL(appConfig.webUrl).host}</p>}
  </main>
)
