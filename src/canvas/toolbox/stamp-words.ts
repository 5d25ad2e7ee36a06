import { getUserFullName, getUserInitials } from '@/account/profile'
import type { AnnotationRecord } from '@/annotations/records'
import { autosizeTextAnnotation } from '@/annotations/text-box-fitting'
import type { RootState } from '@/core/store/root-state'
import { DAY, formatDate } from '@/core/text/dates'
import { fillTemplate } from '@/core/text/templates'
import { getCurrentUser } from '@/core/user/current-user'
import { getDocumentById } from '@/documents/store/documents-slice'
import { getPageById } from '@/documents/store/pages-slice'

// What the text boxes of a stamp leave open, as in "Approved by {{author.full_name}}", is filled in when it is placed.

type PageId = string | null | undefined

/** By group and field. What isn't known here is empty. */
function knownWords(state: RootState, pageId: PageId) {
  const user = getCurrentUser(state)
  const documentId = getPageById(pageId ?? '')(state)?.documentKey?.documentId
  const now = new Date()
  return {
    'author.first_name': user.firstName ?? '',
    'author.last_name': user.lastName ?? '',
    'author.full_name': getUserFullName(user, '').trim(),
    'author.initials': getUserInitials(user),
    'author.email': typeof user.email === 'string' ? user.email : '',
    'document.name': getDocumentById(documentId ?? '')(state)?.title ?? '',
    'date.date': DAY.format(now),
    'date.usDateTime': formatDate(now, 'MM/DD/YYYY hh:mm A'),
    'date.intlDateTime': formatDate(now, 'YYYY-MM-DD HH:mm'),
  }
}

const CUSTOM_DATE = 'YYYY-MM-DD'

export interface StampWord {
  readonly name: `${keyof ReturnType<typeof knownWords>}` | 'date.custom'
  /** Stands for it in a text. */
  readonly placeholder: string
  /** What would be filled in now */
  readonly value: string
}

/** Those that have something to fill in here */
export function offeredStampWords(state: RootState, pageId: PageId): readonly StampWord[] {
  const words = Object.entries(knownWords(state, pageId)).map(([name, value]) => ({
    name: name as StampWord['name'],
    placeholder: `{{${name}}}`,
    value,
  }))
  const custom: StampWord = {
    name: 'date.custom',
    placeholder: `{{date|formatDate:"${CUSTOM_DATE}"}}`,
    value: formatDate(new Date(), CUSTOM_DATE),
  }
  return [...words.filter(({ value }) => value), custom]
}

/** Fills in the words of a stamp's part. Other braces are the user's own. */
export function withStampWords(state: RootState, pageId: PageId) {
  const today = Object.assign(new Date(), { toString: () => DAY.format() })
  const sources = { ...knownWords(state, pageId), date: today }
  const dimensions = getPageById(pageId ?? '')(state)?.dimensions
  return (part: AnnotationRecord): AnnotationRecord => {
    const content = part.content && fillTemplate(part.content, sources, (placeholder) => placeholder)
    if (content === part.content) return part
    const filled = { ...part, content }
    return dimensions ? autosizeTextAnnotation(filled, dimensions, { heightOnly: true }) : filled
  }
}
