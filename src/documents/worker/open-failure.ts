import { errorCauseChain, isPassingFailure } from '@/core/errors'
import type { PdfOpenFailure } from '@/engine/errors'

/** "invalidPDF" is a damaged one. Each has its sentence among the messages: "document.error.<type>.description". */
export type OpenFailureType =
  'passwordRequired' | 'emptyFile' | 'notPDF' | 'invalidPDF' | 'sourceNotFound' | 'noConnection' | 'unknownIssue'

/** What the PDF engine says of a file. */
const ENGINE_REASONS = new Map<unknown, OpenFailureType>([
  ['passwordRequired', 'passwordRequired'],
  ['empty_file', 'emptyFile'],
  ['not_pdf', 'notPDF'],
  ['invalid_pdf', 'invalidPDF'],
] satisfies [PdfOpenFailure, OpenFailureType][])

/** Of no use to anybody, however often they are tried. */
const UNREADABLE: readonly unknown[] = ['emptyFile', 'notPDF', 'invalidPDF', 'passwordRequired']

/** Why a document can't be opened. */
export class OpenFailure extends Error {
  override readonly name = 'OpenFailure'

  constructor(
    readonly type: OpenFailureType,
    cause?: unknown,
  ) {
    super(type, { cause })
  }
}

/** Only the file itself can be damaged: without memory or network, nothing is known of it. */
export function toOpenFailure(failure: unknown): OpenFailure {
  const reason = ENGINE_REASONS.get((failure as Partial<Error> | null)?.message)
  return new OpenFailure(reason ?? (isPassingFailure(failure) ? 'noConnection' : 'unknownIssue'), failure)
}

/** Whoever waited for the document may have got this as the cause of another failure. */
export const isFileUnreadable = (failure: unknown): boolean =>
  [...errorCauseChain(failure)].some((link) => UNREADABLE.includes(toOpenFailure(link).type))
