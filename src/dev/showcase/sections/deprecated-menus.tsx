import { type ComponentType, type ReactNode, useState } from 'react'
import { ClassicCheckbox } from '@/ui/older-kits/classic-checkbox'
import { ClassicIcon } from '@/ui/older-kits/classic-icon'
import { ClassicMenu, type ClassicMenuItemProps } from '@/ui/older-kits/select/classic-menu'
import { ClassicRadio } from '../deprecated/classic-radio'
import { SAMPLE_OPTIONS } from '../deprecated/sample-options'
import { Section, type SectionProps } from '../section'
import type { SectionEntry } from '../section-table'

export const entry: SectionEntry = {
  group: 'molecules',
  id: 'menu',
  title: 'Menu (deprecated)',
  words: 'ClassicMenu',
  deprecated: true,
}

const ROWS = [
  { title: 'Neutral', icon: 'document' },
  { title: 'Disabled', icon: 'team', disabled: true },
  { title: 'Hover', icon: 'drawing', isHover: true },
  { title: 'Selected', icon: 'pen', isSelected: true },
] as const
type RowState = (typeof ROWS)[number]

const PANEL = 'border border-shade-1 rounded-md w-full max-w-10'

function Panel({ children, asLabel }: { children: (row: RowState) => ReactNode; asLabel?: boolean }) {
  return (
    <ClassicMenu style={[PANEL, { width: 260 }]}>
      {ROWS.map((row) => {
        const state: ClassicMenuItemProps = { disabled: 'disabled' in row, isHover: 'isHover' in row }
        return (
          <ClassicMenu.Item key={row.title} md {...state} asLabel={asLabel}>
            <span className="flex items-center gap-2">
              {children(row)}
              {' List item'}
            </span>
            <span className="text-fore-200 text-xs">{row.title}</span>
          </ClassicMenu.Item>
        )
      })}
    </ClassicMenu>
  )
}

interface ControlProps {
  disabled: boolean
  inert: boolean
  value: boolean
  isActive: boolean
  inputProps: { 'aria-label': string }
}
type Control = ComponentType<ControlProps>

const CONTROLS: Readonly<Record<string, Control>> = {
  radio: ({ value: _value, ...rest }) => <ClassicRadio.Item name="radioInMenu" primary {...rest} />,
  checkbox: (props) => <ClassicCheckbox primary {...props} />,
  switch: ({ isActive: _active, ...rest }) => <ClassicCheckbox.Switch primary sm {...rest} />,
}

export default function DeprecatedMenus({ id }: SectionProps) {
  const [chosen, setChosen] = useState(1)
  return (
    <Section title="Menus" id={id} contentStyle="flex flex-wrap items-start gap-4">
      <Panel>{({ icon }) => <ClassicIcon icon={icon} />}</Panel>
      {Object.entries(CONTROLS).map(([name, Control]) => (
        <Panel key={name} asLabel>
          {(row) => {
            const [disabled, isSelected] = ['disabled' in row, 'isSelected' in row]
            const inputProps = { 'aria-label': `List item, ${row.title}` }
            return <Control {...{ disabled, inputProps }} inert={!disabled} value={isSelected} isActive={isSelected} />
          }}
        </Panel>
      ))}
      <ClassicMenu style={[PANEL, { width: 260, height: 208 }]}>
        {SAMPLE_OPTIONS.map(({ value, label }) => (
          <ClassicMenu.Item key={value} md isActive={value === chosen} onPress={() => setChosen(value)}>
            {label}
          </ClassicMenu.Item>
        ))}
      </ClassicMenu>
    </Section>
  )
}
