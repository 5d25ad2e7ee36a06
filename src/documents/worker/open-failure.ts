export type OpenFailureType = 'passwordRequired' | 'invalidPDF' | 'sourceNotFound' | 'unknownIssue'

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
