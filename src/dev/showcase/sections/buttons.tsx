import { useState } from 'react'
import { ICON_DEFINITIONS } from '@/ui/icons/icon-definitions'
import { QlIcon } from '@/ui/icons/ql-icon'
import { Button } from '@/ui/kit/button/button'
import { Switch } from '@/ui/kit/checkbox-switch'
import { Heading, Row, Section, type SectionProps } from '../section'
import type { SectionEntry } from '../section-table'

export const entry: SectionEntry = { group: 'atoms', id: 'button', title: 'Buttons', words: 'ButtonCompat Interactive' }

const COLORS = ['primary', 'secondary', 'success', 'danger', 'cloud', 'primaryOld'] as const
const FLAGS = ['', 'ghost', 'cta', 'pill', 'square', 'loading'] as const
const SETS = [
  ['ghost'],
  ['plain'],
  ['plain', 'text'],
  ...FLAGS.slice(1).map((flag) => ['plain', flag]),
  ...FLAGS.map((flag) => ['outline', flag].filter(Boolean)),
  ...FLAGS.map((flag) => ['link', flag].filter(Boolean)),
]

const wait = () => new Promise<void>((resolve) => setTimeout(resolve, 1500))

export default function Buttons({ id }: SectionProps) {
  const [showsNew, setShowsNew] = useState(false)
  return (
    <Section title="Buttons" id={id}>
      <Heading title="In use" note="Blue acts, sky lives in the cloud, red destroys. One filled button in a group." />
      <Row label="Commands">
        <Button cta plain pill primary size="sm" onClick={wait}>
          Apply scale
        </Button>
        <Button cta plain pill cloud size="sm">
          Upload file
        </Button>
        <Button cta plain pill danger size="sm">
          Delete
        </Button>
        <Button cta pill size="sm" muted>
          Cancel
        </Button>
        <Button outline ghost>
          Calibrate
        </Button>
        <Button plain tertiary size="sm">
          <QlIcon icon={ICON_DEFINITIONS.androidShare} />
          Copy link
        </Button>
      </Row>
      <Row label="Sizes">
        {(['2xs', 'xs', 'sm', 'md', 'lg'] as const).map((size) => (
          <Button key={size} size={size} outline ghost>
            {size}
          </Button>
        ))}
      </Row>
      <Row label="Disabled">
        <Button plain primary disabled>
          Button!
        </Button>
        <Button outline ghost disabled>
          Button!
        </Button>
        <Button disabled>Button!</Button>
      </Row>
      <label className="my-4 flex items-center gap-2 text-sm">
        Show new buttons?
        <Switch value={showsNew} onValueChange={setShowsNew} />
      </label>
      {SETS.map((set) => (
        <div key={set.join(' ')} className="mb-3">
          <h3 className="mb-1.5 text-xs font-bold">{set.join(' ')}</h3>
          <div className="flex flex-wrap items-center gap-3">
            {COLORS.map((color) => (
              <Button key={color} size="md" color={color} {...Object.fromEntries(set.map((flag) => [flag, true]))}>
                Button!
              </Button>
            ))}
          </div>
        </div>
      ))}
    </Section>
  )
}
