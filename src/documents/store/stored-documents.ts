import { leaveOut, recordParser } from '@/core/store/stored-values'
import { type Checks, hasFields, isAnything, isFlag, isListOf, isMapOf, isNumber, isText } from '@/core/values/checks'
import { isPlainObject } from '@/core/values/records'
import type { DocumentRecord } from './document-records'
import type { PageRecord } from './page-records'

const isUser = hasFields({ id: isText })

const DOCUMENT_CHECKS: Checks<DocumentRecord> = {
  id: isText,
  title: isText,
  ownerId: isText,
  owner: isText,
  role: isText,
  isCloud: isFlag,
  isVirtual: isFlag,
  isReady: isFlag,
  isUploading: isFlag,
  isSyncing: isFlag,
  version: isNumber,
  cloudVersion: isNumber,
  apv: isNumber,
  users: isMapOf(isUser),
  userIds: isListOf(isText),
  userCount: isNumber,
  usersSample: isMapOf(isUser),
  userSampleIds: isListOf(isText),
  shareLinks: isPlainObject,
  tags: isListOf(isText),
  fileSize: isNumber,
  fileHash: isText,
  fileName: isText,
  pageCount: isNumber,
  thumbnail: isAnything,
  thumbnails: isAnything,
  fileSource: isPlainObject,
  metadata: isAnything,
  createdAt: isNumber,
  updatedAt: isNumber,
  updatedByMeAt: isNumber,
  openedAt: isNumber,
  deletedAt: isNumber,
  locallyDeletedAt: isNumber,
  accessRevoked: isFlag,
  hasRemoteResources: isFlag,
  hasRetrievedDataFromDocument: isFlag,
  isRenamed: isFlag,
  servedPageIds: isListOf(isText),
  batchId: isText,
  status: isNumber,
  sentPageIds: isListOf(isText),
  sentPartIds: isListOf(isText),
  sentDetails: hasFields({ title: isText, tags: isListOf(isText) }),
  uploadedHash: isText,
  lostSince: isNumber,
  url: isText,
  offloaded: isFlag,
  dataOffloaded: isFlag,
}

const parseFields = recordParser<DocumentRecord>(DOCUMENT_CHECKS)

/** The id is known from where the record stands. */
export function parseDocument(stored: unknown, id: string): DocumentRecord | undefined {
  const parsed = parseFields(stored)
  if (!parsed) return undefined
  // The way into a drive ended with the page that was on it.
  const { isSyncing: _ended, ...document } = parsed
  if (document.id === id) return document
  leaveOut({ id: document.id })
  return { ...document, id }
}

const isMatrix = (matrix: unknown) => isListOf(isNumber)(matrix) && (matrix as unknown[]).length === 6
const isMissingOr =
  (check: (value: unknown) => boolean) =>
  (value: unknown): boolean =>
    value === undefined || check(value)
const isBox = hasFields({ left: isNumber, top: isNumber, right: isNumber, bottom: isNumber })

const PAGE_CHECKS: Checks<PageRecord> = {
  id: isText,
  index: isNumber,
  order: isNumber,
  revision: isNumber,
  documentKey: hasFields({ documentId: isText }),
  background: isPlainObject,
  extendedBackground: isPlainObject,
  // Pages that earlier versions stored know their size only.
  dimensions: hasFields({
    width: isNumber,
    height: isNumber,
    matrix: isMissingOr(isMatrix),
    inverseMatrix: isMissingOr(isMatrix),
    crop: isMissingOr(isBox),
    box: isMissingOr(isBox),
  }),
  scaledDrawings: hasFields({
    drawings: isListOf(hasFields({ box: isBox, scale: hasFields({ factor: isNumber, unit: isText }) })),
  }),
  rotation: isNumber,
  cropBounds: isListOf(isNumber),
  extendedCropBounds: isListOf(isNumber),
  resourceReference: hasFields({ id: isText, pageNumber: isNumber }),
  cloudAnnotationsStatus: isText,
  documentAnnotationsStatus: isText,
  documentBuilderData: isPlainObject,
  label: isText,
}

/** A page whose size is missing afterwards is read from its file again. */
export const parsePage = recordParser<PageRecord>(PAGE_CHECKS, 'id', 'index')
