import { name, type PdfDictionary, type PdfInput } from '@/engine/objects/values'

interface AnnotationGroup {
  readonly parent: PdfDictionary
  readonly members: string[]
}

/** The groups of a page while it is written, by group id. */
export type AnnotationGroups = Map<string, AnnotationGroup>

export const isGroupMember = (dictionary: PdfDictionary) => dictionary.name('RT') === 'Group'

function leaveGroup(dictionary: PdfDictionary) {
  if (isGroupMember(dictionary)) for (const key of ['RT', 'IRT']) dictionary.remove(key)
  dictionary.remove('GroupNesting')
}

/** The first annotation of a group heads it; the others name it. */
export function registerGroupMember(
  dictionary: PdfDictionary,
  groupId: string | null | undefined,
  groups: AnnotationGroups,
) {
  // It may have belonged to another group, which would leave groups that name each other.
  leaveGroup(dictionary)
  if (!groupId) return
  const group = groups.get(groupId)
  if (!group) {
    groups.set(groupId, { parent: dictionary, members: [] })
    return
  }
  dictionary.assign({ RT: name('Group'), IRT: group.parent })
  group.members.push(dictionary.text('NM') ?? '')
}

export function writeGroupNesting(groups: AnnotationGroups) {
  for (const { parent, members } of groups.values()) {
    if (members.length) parent.set('GroupNesting', ['Group', ...members.map((member): PdfInput => name(member))])
  }
}
