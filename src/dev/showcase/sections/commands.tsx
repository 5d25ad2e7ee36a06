import { useState } from 'react'
import { defineShortcut } from '@/core/keyboard/keys'
import type { KeyCommand } from '@/ui/commands/command'
import { CommandButton } from '@/ui/commands/command-button'
import { type CommandGroups, CommandItems } from '@/ui/commands/command-menu'
import { ICON_DEFINITIONS } from '@/ui/icons/icon-definitions'
import { FittingRow } from '@/ui/kit/list/fitting-row'
import { DropdownMenu } from '@/ui/kit/menu'
import { TooltipGroup } from '@/ui/kit/tooltip'
import { Row, Section, type SectionProps } from '../section'
import type { SectionEntry } from '../section-table'

export const entry: SectionEntry = {
  group: 'organisms',
  id: 'commands',
  title: 'Commands',
  words: 'CommandButton CommandItems FittingRow IconButton useCommand shortcut',
}

/** What the commands of this page work on */
interface Sample {
  readonly isLocked: boolean
  readonly setIsLocked: (isLocked: boolean) => void
}

const wait = () => new Promise<void>((resolve) => setTimeout(resolve, 800))

const SAMPLES = {
  copy: {
    id: 'sample copy',
    label: 'actions.copy',
    icon: ICON_DEFINITIONS.copy,
    shortcuts: [defineShortcut('c', 'ctrl/meta')],
    run: wait,
  },
  remove: {
    id: 'sample delete',
    label: 'actions.delete',
    icon: ICON_DEFINITIONS.trash,
    whyNot: (_, { isLocked }) => (isLocked ? 'contextMenu.page.permission.delete' : undefined),
    run: wait,
  },
  lock: {
    id: 'sample lock',
    label: (_, { isLocked }) => (isLocked ? 'actions.unlock' : 'actions.lock'),
    icon: ICON_DEFINITIONS.lock,
    run: ({ isLocked, setIsLocked }) => setIsLocked(!isLocked),
  },
  pin: {
    id: 'sample pin',
    label: 'actions.pin',
    icon: ICON_DEFINITIONS.pin,
    isOn: (_, { isLocked }) => isLocked,
    run: ({ isLocked, setIsLocked }) => setIsLocked(!isLocked),
  },
  fail: {
    id: 'sample failure',
    label: '!Send to the moon',
    icon: ICON_DEFINITIONS.upload,
    run: () => wait().then(() => Promise.reject(new Error('No rocket'))),
  },
} satisfies Record<string, KeyCommand<Sample>>

const { copy, remove, lock, pin, fail } = SAMPLES
const GROUPS: CommandGroups<Sample, KeyCommand<Sample>> = [
  [copy, remove],
  [lock, pin, { label: '!Arrange', icon: ICON_DEFINITIONS.layers, groups: [[copy, fail]] }],
]

export default function Commands({ id }: SectionProps) {
  const [isLocked, setIsLocked] = useState(true)
  const context = { isLocked, setIsLocked }
  return (
    <Section title="Commands" id={id}>
      <Row label="As buttons">
        <TooltipGroup>
          {Object.values(SAMPLES).map((command) => (
            <CommandButton key={command.id} command={command} context={context} />
          ))}
        </TooltipGroup>
      </Row>
      <Row label="In a menu">
        <DropdownMenu.Root>
          <DropdownMenu.Button size="sm" variant="outline" ghost>
            Open a menu
            <DropdownMenu.Icon />
          </DropdownMenu.Button>
          <DropdownMenu.Content align="start">
            <CommandItems groups={GROUPS} context={context} />
          </DropdownMenu.Content>
        </DropdownMenu.Root>
      </Row>
      <Row label="In a toolbar">
        <div className="w-96 max-w-full resize-x overflow-hidden rounded-md border border-shade-200 p-1">
          <FittingRow forms={[{ isNamed: true }, { isNamed: false }]} content="samples">
            {({ isNamed }) =>
              [copy, remove, lock].map((command) => (
                <CommandButton key={command.id} command={command} context={context} isNamed={isNamed} />
              ))
            }
          </FittingRow>
        </div>
      </Row>
    </Section>
  )
}
