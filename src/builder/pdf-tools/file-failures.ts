import { type OpenFailureType, toOpenFailure } from '@/documents/worker/open-failure'

const REASONS: Partial<Record<OpenFailureType, string>> = {
  passwordRequired: ': it is locked with a password',
  emptyFile: ': it is empty',
  notPDF: ': it is not a PDF',
  invalidPDF: ': it is damaged',
}

/** Goes on from the name of a PDF that could not be used; empty when the file is not to blame. */
export const reasonOf = (failure: unknown): string => REASONS[toOpenFailure(failure).type] ?? ''
