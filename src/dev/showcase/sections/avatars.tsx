import { AVATAR_SIZE_PX } from '@/ui/kit/avatar'
import { type AvatarUser, UserAvatar } from '@/ui/kit/user-avatar'
import { Named, Row, Section, type SectionProps } from '../section'
import type { SectionEntry } from '../section-table'

export const entry: SectionEntry = {
  group: 'atoms',
  id: 'avatars',
  title: 'Avatars',
  words: 'UserAvatar people picture',
}

const PICTURE = `data:image/svg+xml,${encodeURIComponent(
  '<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 8 8"><rect width="8" height="8" fill="#f3933a"/><circle cx="4" cy="3.2" r="1.6" fill="#fff"/><circle cx="4" cy="8" r="3" fill="#fff"/></svg>',
)}`
const MARA: AvatarUser = { id: 'a7', fullName: 'Mara Lind' }
const PEOPLE = ['Mara Lind', 'Jonas Weber', 'Tove Aas', 'Henri Okoye', 'Eva Novak', 'Karim Bey', 'Rosa Sol']

export default function Avatars({ id }: SectionProps) {
  return (
    <Section title="Avatars" id={id}>
      <Row label="Sizes">
        {(Object.keys(AVATAR_SIZE_PX) as (keyof typeof AVATAR_SIZE_PX)[]).map((size) => (
          <UserAvatar key={size} size={size} user={MARA} />
        ))}
      </Row>
      <Row label="Colors by id">
        {PEOPLE.map((fullName) => (
          <UserAvatar key={fullName} user={{ id: fullName, fullName }} />
        ))}
      </Row>
      <Row label="States">
        <Named name="Picture">
          <UserAvatar user={{ ...MARA, avatar: PICTURE }} />
        </Named>
        <Named name="Picture fails">
          <UserAvatar user={{ ...MARA, avatar: 'data:image/png,' }} />
        </Named>
        <Named name="Anonymous">
          <UserAvatar isAnonymous />
        </Named>
        <Named name="Nobody">
          <UserAvatar fallbackContent={<span className="size-full rounded-full bg-back-300" />} />
        </Named>
        <Named name="With a badge">
          <UserAvatar user={MARA}>
            <span className="absolute top-0 right-0 size-2.5 rounded-full border-2 border-back bg-lime-400" />
          </UserAvatar>
        </Named>
      </Row>
    </Section>
  )
}
