import { type AnnotationRecord, isReferenceAnnotation, unwrapReference } from '@/annotations/records'
import { isGuestUserId, type UserRecord } from '@/core/user/current-user'

interface Named {
  readonly firstName?: unknown
  readonly lastName?: unknown
}

interface People {
  readonly user: UserRecord
  readonly users: Readonly<Record<string, Named>> | null | undefined
}

const UUID = /\w{8}-\w{4}-\w{4}-\w{4}-\w{12}/

const fullName = ({ firstName, lastName }: Named): string => [firstName, lastName].filter(Boolean).join(' ')

/** Who made a markup, as the file or the document's members say. Nothing where nobody knows. */
function findPerson(
  annotation: AnnotationRecord,
  { user, users }: People,
  withFileAuthor: boolean,
): Named | string | undefined {
  // Who drew before signing in has drawn it all the same.
  const find = (id: string): Named | undefined => (id === user.id || isGuestUserId(id) ? user : users?.[id])
  const author = annotation.author ?? unwrapReference(annotation)?.author
  if (author && withFileAuthor) {
    const [id] = UUID.exec(author) ?? []
    return id ? find(id) : author
  }
  return isReferenceAnnotation(annotation) ? undefined : find(annotation.userId)
}

export function markupAuthor(annotation: AnnotationRecord, people: People): string {
  const person = findPerson(annotation, people, true)
  if (typeof person === 'string') return person
  if (!person) return 'Unknown author'
  const name = fullName(person)
  if (person === people.user) return name ? `${name} (you)` : 'You'
  return name || 'Anonymous'
}

/** For tables that others read: nobody there is "you". */
export function markupUserName(annotation: AnnotationRecord, people: People): string {
  const person = findPerson(annotation, people, false)
  return person && typeof person !== 'string' ? fullName(person) || 'Anonymous' : 'Unknown'
}
