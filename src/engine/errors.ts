import { LimitReachedError } from '@/core/errors'

/** "invalid_pdf" is a PDF too damaged to be read. */
export type PdfOpenFailure = 'passwordRequired' | 'empty_file' | 'not_pdf' | 'invalid_pdf'

/** A file that can't be opened. Its message is the code, by which the page tells the reasons apart. */
export class PdfOpenError extends Error {
  override readonly name = 'PdfOpenError'

  constructor(
    readonly code: PdfOpenFailure,
    cause?: unknown,
  ) {
    super(code, { cause })
  }
}

/** A page, annotation or layer that the document doesn't have. */
export class PdfRangeError extends RangeError {
  override readonly name = 'PdfRangeError'
}

/** Whoever has more time may try again. */
export class PageTimeError extends LimitReachedError {
  constructor() {
    super('LIMIT_REACHED_PAGE_TIME', 'The page takes too long')
  }
}
