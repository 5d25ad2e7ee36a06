import { lazyPart } from '@/core/async/load-part'
import { ICON_DEFINITIONS } from '@/ui/icons/icon-definitions'
import { QlIcon } from '@/ui/icons/ql-icon'
import { showDialog } from '@/ui/kit/dialog/shown-dialog'
import { type AvatarUser, UserAvatar, type UserAvatarProps } from '@/ui/kit/user-avatar'
import { messageError } from '@/ui/toasts/toasts-slice'
import { PICTURE_TYPES } from './picture-crop'

const AdjustPicture = lazyPart(async () => (await import('./adjust-picture')).AdjustPicture)

function choose(files: FileList | null): void {
  const file = [...(files ?? [])].find(({ type }) => PICTURE_TYPES.includes(type))
  if (file) showDialog(({ open, onClose }) => <AdjustPicture file={file} open={open} onDone={onClose} />)
  else if (files?.length) messageError('Only a picture can be your profile picture, such as a PNG or JPEG file.')
}

interface ProfilePictureProps {
  readonly user: AvatarUser
  readonly size: UserAvatarProps['size']
}

/** The user's own picture; a press on it chooses another one. */
export const ProfilePicture = ({ user, size }: ProfilePictureProps) => (
  <label className="relative shrink-0 cursor-pointer rounded-full outline-offset-2 has-focus-visible:outline-2 has-focus-visible:outline-ink-300">
    <UserAvatar user={user} size={size} />
    <span className="absolute right-0 bottom-0 flex size-1/4 min-h-4 min-w-4 items-center justify-center rounded-full bg-ink-400 text-white ring-2 ring-back-100">
      <QlIcon icon={ICON_DEFINITIONS.editAlt} width={8} />
    </span>
    <input
      type="file"
      aria-label="Change profile picture"
      accept={PICTURE_TYPES.join(', ')}
      className="sr-only"
      onChange={({ target }) => {
        choose(target.files)
        // The same file can be chosen again.
        target.value = ''
      }}
    />
  </label>
)
