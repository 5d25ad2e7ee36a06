import { ICON_DEFINITIONS } from '@/ui/icons/icon-definitions'
import { QlIcon } from '@/ui/icons/ql-icon'
import { AVATAR_SIZE_PX, EmailLink, IconTitleSubtitle, InitialsCircle } from '@/ui/kit/avatar'
import { Ellipsis } from '@/ui/kit/ellipsis'
import { Kbd, MultiKbd } from '@/ui/kit/kbd'
import { PersonColors } from '@/ui/kit/person-color'
import { Row, Section, type SectionProps } from '../section'
import type { SectionEntry } from '../section-table'

export const entry: SectionEntry = {
  group: 'atoms',
  id: 'labels',
  title: 'Labels',
  words: 'avatar InitialsCircle Kbd MultiKbd Ellipsis EmailLink IconTitleSubtitle',
}

const PEOPLE = ['Mara Lind', 'Jonas Weber', 'Tove Aas', 'Henrik Olsen', 'Ruth Stein', 'Elif Nazar']

export default function Labels({ id }: SectionProps) {
  return (
    <Section title="Labels" id={id}>
      <Row label="People">
        {Object.keys(AVATAR_SIZE_PX).map((size) => (
          <InitialsCircle
            key={size}
            size={size as keyof typeof AVATAR_SIZE_PX}
            fullName="Mara Lind"
            userId="Mara Lind"
          />
        ))}
      </Row>
      <Row label="Colors">
        {PEOPLE.map((name) => (
          <InitialsCircle key={name} size="sm" fullName={name} userId={name} />
        ))}
        <PersonColors value={new Map([['Jonas Weber', '#FFCD00']])}>
          <InitialsCircle size="sm" fullName="Jonas Weber" userId="Jonas Weber" />
        </PersonColors>
      </Row>
      <Row label="Title and subtitle">
        <IconTitleSubtitle
          className="w-48"
          icon={<QlIcon icon={ICON_DEFINITIONS.cloudDocument} className="shrink-0 text-2xl" />}
          title="A-102 Level 2 plan, revision B"
          subtitle={<EmailLink email="mara.lind@example.com" />}
        />
      </Row>
      <Row label="Cut text">
        <Ellipsis className="w-40 text-sm">Quantities for tender, second floor</Ellipsis>
      </Row>
      <Row label="Keys">
        <Kbd>K</Kbd>
        <MultiKbd keys={['ctrl', 'shift', 'a']} />
      </Row>
    </Section>
  )
}
