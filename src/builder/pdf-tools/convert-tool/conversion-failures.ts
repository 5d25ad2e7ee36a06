import { reportError } from '@/core/diagnostics/crash-reporting'
import { matchError, type QuilloryError, UnexpectedError } from '@/core/errors'
import { messageError } from '@/ui/toasts/toasts-slice'
import { IMAGE_ERROR_HANDLERS } from '../../document-builder/file-failures'
import type { ToolFile } from '../tool-files'

const LONG_NAME = 20

const shorten = (name: string) => (name.length > LONG_NAME ? `${name.slice(0, LONG_NAME - 3)}...` : name)

const dataOf = (error: unknown) =>
  ((error as Partial<QuilloryError>).data ?? {}) as {
    readonly fileName?: string
    readonly reason?: string
  }

/** Says why a file could not be converted, and what can be done. */
export function tellConversionFailure({ file: { name } }: ToolFile, error: unknown, tool: string): void {
  const tell = (message: string) => void messageError(`Could not convert - ${message}`)
  const report = (message: string) => {
    reportError(error)
    tell(message)
  }
  const { fileName = name, reason = '' } = dataOf(error)
  matchError(error, {
    ...IMAGE_ERROR_HANDLERS,
    BAD_INPUT_MALFORMED_IMAGE: () => tell(`The image '${fileName}' is malformed or corrupted`),
    LIMIT_REACHED_FILE_SIZE: () => tell(`'${name}' is too large to be converted`),
    LIMIT_REACHED_RATE_LIMIT: () => tell('Too many files were converted in a short time. Try again in a few minutes.'),
    // Servers without an office program refuse its kinds.
    BAD_INPUT_FILE_TYPE: () =>
      tell(`'${name}' can't be converted here: the server has no program for this kind of file`),
    BAD_INPUT_REASON_UNKNOWN: () => tell(`External conversion failed for '${name}'. ${reason}`.trim()),
    BAD_INPUT_CANVAS_DIMENSIONS: () =>
      report(
        'The image is either too large or has a width or height of 0.  Please double-check the image file and try again.',
      ),
    NETWORK: () => void messageError('Network error while converting. Please check your connection and try again.'),
    MEMORY_OPERATION_OUT_OF_MEMORY: () =>
      report('The conversion failed due to insufficient memory. Please try again with a smaller file.'),
    '*'() {
      messageError(
        `Oops, something went wrong while converting your file '${shorten(name)}'.  Try again later or contact support.`,
      )
      reportError(new UnexpectedError('Failed to convert file').withData({ fileName: name, tool }).withCause(error))
    },
  })
}
