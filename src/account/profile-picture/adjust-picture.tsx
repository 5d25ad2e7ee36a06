import { useEffect, useRef, useState } from 'react'
import { canvasToBlob } from '@/core/images/canvas-pixels'
import { loadImageFromBlob } from '@/core/images/load'
import { dispatch } from '@/core/store/access'
import { Button } from '@/ui/kit/button/button'
import { Dialog } from '@/ui/kit/dialog/dialog'
import { MAIN_BUTTON } from '@/ui/kit/dialog/dialog-buttons'
import { Loading } from '@/ui/kit/loading'
import { translate } from '@/ui/messages/lookup'
import { messageCritical } from '@/ui/toasts/toasts-slice'
import { updateUserAvatarAction } from '../profile'
import { CROP_SIZE, type Crop, centredCrop, PICTURE_TYPES } from './picture-crop'
import { drawCrop, PictureFrame } from './picture-frame'

async function cutOut(picture: HTMLImageElement, crop: Crop, file: File): Promise<File> {
  const canvas = document.createElement('canvas')
  canvas.width = canvas.height = CROP_SIZE
  drawCrop(canvas, picture, crop)
  const blob = await canvasToBlob(canvas, file.type === 'image/jpeg' ? file.type : 'image/png', 1)
  return new File([blob], file.name, { type: blob.type, lastModified: file.lastModified })
}

interface Chosen {
  readonly file: File
  readonly picture: HTMLImageElement
  readonly crop: Crop
}

interface AdjustPictureProps {
  readonly file: File
  readonly open: boolean
  readonly onDone: () => void
}

/** Which part of a picture others see. Only its buttons close it: a hand may slip off the picture. */
export function AdjustPicture({ file, open, onDone }: AdjustPictureProps) {
  const [chosen, setChosen] = useState<Chosen>()
  const input = useRef<HTMLInputElement>(null)
  const load = async (next: File) => {
    try {
      const picture = await loadImageFromBlob(next)
      setChosen({ file: next, picture, crop: centredCrop(picture) })
    } catch (failure) {
      messageCritical('loading image', failure)
    }
  }
  // biome-ignore lint/correctness/useExhaustiveDependencies: once for each file
  useEffect(() => void load(file), [file])
  const confirm = async () => {
    if (!chosen) return
    try {
      await dispatch(updateUserAvatarAction(await cutOut(chosen.picture, chosen.crop, chosen.file)))
      onDone()
    } catch (failure) {
      messageCritical('updating profile image', failure)
    }
  }
  return (
    <Dialog.Root open={open} onOpenChange={onDone}>
      <Dialog.Content
        focusTrap={false}
        onEscapeKeyDown={(event) => event.preventDefault()}
        className="w-full items-center gap-5 p-6 text-center sm:w-[32rem]"
      >
        <Dialog.Close className="absolute top-3 right-3" />
        <div>
          <Dialog.Title className="font-semibold text-lg">
            {translate('setting.modal.profile.image.title')}
          </Dialog.Title>
          <Dialog.Description className="text-fore-200 text-sm">
            {translate('setting.modal.profile.image.description')}
          </Dialog.Description>
        </div>
        {chosen ? (
          <PictureFrame
            picture={chosen.picture}
            crop={chosen.crop}
            onChange={(change) => setChosen((current) => current && { ...current, crop: change(current.crop) })}
          />
        ) : (
          <Loading width={24} className="h-[230px] text-fore-200" />
        )}
        <div className="flex flex-col items-center gap-2">
          <Button {...MAIN_BUTTON} disabled={!chosen} onClick={confirm}>
            {translate('setting.modal.profile.image.confirm')}
          </Button>
          <Button size="sm" className="text-sm" onClick={() => input.current?.click()}>
            {translate('setting.modal.profile.image.change')}
          </Button>
          <input
            ref={input}
            hidden
            type="file"
            accept={PICTURE_TYPES.join(', ')}
            onChange={({ target }) => {
              const next = target.files?.[0]
              // The same file can be chosen again.
              target.value = ''
              if (next) void load(next)
            }}
          />
        </div>
      </Dialog.Content>
    </Dialog.Root>
  )
}
