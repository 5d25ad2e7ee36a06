import { matchError, QuilloryError } from '@/core/errors'
import { unreadableCanvasReason } from '@/core/images/canvas-pixels'
import { formatBytes } from '@/core/values/sizes'
import { capitalizeFirst } from '@/core/values/text'
import { OpenFailure } from '@/documents/worker/open-failure'
import { translate } from '@/ui/messages/lookup'
import { logCriticalError, messageError } from '@/ui/toasts/toasts-slice'

const dataOf = (failure: unknown) =>
  (failure instanceof QuilloryError ? failure.data : {}) as Readonly<Record<string, string | number | undefined>>

const nameOf = (failure: unknown) => {
  const { fileName } = dataOf(failure)
  return fileName ? `'${fileName}'` : 'the image'
}

/** Why a picture, or a file that is too large, can't be used; by the codes of the failures */
export const IMAGE_ERROR_HANDLERS: Readonly<Record<string, (failure: unknown) => void>> = {
  BAD_INPUT_MALFORMED_IMAGE: (failure) =>
    void messageError(`Could not read ${nameOf(failure)}. Please check if it is corrupted and try again.`),
  BAD_INPUT_IMAGE_RESOLUTION(failure) {
    const { maxDimension } = dataOf(failure)
    messageError(
      `The dimensions of ${nameOf(failure)} are larger than the maximum (${maxDimension}x${maxDimension}). Please use an image with lower resolution.`,
    )
  },
  BAD_INPUT_FILE_SIZE(failure) {
    const { fileSize, maxFileSize } = dataOf(failure)
    const [size, limit] = [fileSize, maxFileSize].map((bytes) => formatBytes(Number(bytes), 1024))
    const name = capitalizeFirst(nameOf(failure))
    messageError(`${name} is larger than the maximum allowed file size (${size} / ${limit}).`, { timeout: 15_000 })
  },
  CANVAS_UNREADABLE: (failure) => void messageError(unreadableCanvasReason(failure)),
}

/** Names a file that could not be used, and says why. */
export function tellFileFailure({ name }: File, failure: unknown): void {
  const reason = failure instanceof OpenFailure && failure.type !== 'unknownIssue' ? failure.type : undefined
  if (reason) {
    const description = translate(`document.error.${reason}.description`)
    messageError(`'${name}' was not added. ${description.replace(/\.$/, '')}.`)
    return
  }
  matchError(failure, {
    ...IMAGE_ERROR_HANDLERS,
    '*': () => {
      logCriticalError('adding documents', failure)
      messageError(`'${name}' could not be added. Try again, or get it once more from where it came from.`)
    },
  })
}
