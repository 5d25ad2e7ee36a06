import { signinAction, signupAction } from '@/account/profile'
import { appConfig } from '@/core/platform/environment'
import { dispatch } from '@/core/store/access'
import type { InvitationDetails } from '@/services/document-requests'
import { ICON_DEFINITIONS } from '@/ui/icons/icon-definitions'
import { Logo, LogoWatermark } from '@/ui/icons/logo'
import { QlIcon } from '@/ui/icons/ql-icon'
import { Button } from '@/ui/kit/button/button'
import { UserAvatar } from '@/ui/kit/user-avatar'
import { T, translate } from '@/ui/messages/lookup'
import { CallOutBanner } from './call-out-banner'

const PANEL = 'rounded-xl border border-fore-500 bg-back-100 p-6'

const VideoLink = () =>
  appConfig.introVideoUrl && (
    <a
      href={appConfig.introVideoUrl}
      target="_blank"
      rel="noreferrer"
      className="flex min-h-control items-center gap-2 rounded-full border border-fore-400 px-4 font-semibold text-sm"
    >
      <QlIcon icon={ICON_DEFINITIONS.chevronRight} width={8} />
      {translate('share.accept.watchVideo')}
    </a>
  )

function Thumbnail({ address }: { readonly address: string | undefined }) {
  return (
    <div className="relative rounded-md border border-fore-500 bg-white p-1">
      {address ? (
        <img src={address} alt="document thumbnail" className="max-h-40 max-w-40" />
      ) : (
        <QlIcon icon={ICON_DEFINITIONS.document} width={64} className="m-6 text-shade-200" />
      )}
      <span className="absolute -top-3 -right-3 grid size-7 place-items-center rounded-full border border-fore-500 bg-back-100">
        <QlIcon icon={ICON_DEFINITIONS.cloud} width={14} className="text-cloud-100" />
      </span>
    </div>
  )
}

/** What somebody is invited to, and by whom; an account is needed to take it. */
export function InvitationPage({ details }: { readonly details: InvitationDetails }) {
  const { title, thumbnail, creator, creatorAvatar, owner = creator, ownerAvatar = creatorAvatar, role = '' } = details
  const access = <span className="text-primary-500">{translate('share.accept.role').replace('{role}', role)}</span>
  return (
    <main className="flex min-h-full flex-col items-center justify-center gap-4 overflow-y-auto bg-back-300 p-4 text-fore-100">
      <div className="flex w-full max-w-2xl flex-col gap-4">
        <LogoWatermark width={120} className="self-end" />
        <section className={`${PANEL} flex flex-col items-center gap-4 text-center`}>
          <Thumbnail address={thumbnail} />
          <div className="flex items-center gap-2.5 font-semibold max-sm:flex-col">
            <UserAvatar user={{ id: owner ?? '', fullName: owner, avatar: ownerAvatar }} size="sm" />
            <p>
              <T t="share.accept.invited" owner={owner ?? ''} role={access} />
            </p>
          </div>
          <h1 className="font-semibold text-2xl wrap-anywhere">{title}</h1>
          <p className="text-fore-200 text-sm">{translate('share.accept.authenticate')}</p>
          <div className="flex w-64 max-w-full flex-col gap-2 *:justify-center">
            <Button cta plain primary shape="pill" size="lg" onClick={() => dispatch(signupAction())}>
              Create free account
            </Button>
            <Button cta outline ghost shape="pill" size="lg" onClick={() => dispatch(signinAction())}>
              Login into account
            </Button>
          </div>
        </section>
        <section className={PANEL}>
          <CallOutBanner
            icon={<Logo auto width={40} />}
            title={translate('share.accept.title')}
            description={translate('share.accept.description')}
            callToAction={<VideoLink />}
          />
        </section>
      </div>
    </main>
  )
}
