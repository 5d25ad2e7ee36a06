import { View } from '@/ui/kit/view'
import { ClassicButton } from '@/ui/older-kits/button/classic-button'
import { ClassicIcon } from '@/ui/older-kits/classic-icon'
import type { InputFieldProps } from '@/ui/older-kits/input/input-field'
import { InputType } from '@/ui/older-kits/input/input-type'
import { Row, Section, type SectionProps } from '../section'
import type { SectionEntry } from '../section-table'

export const entry: SectionEntry = {
  group: 'atoms',
  id: 'inputDeprecated',
  title: 'Inputs (deprecated)',
  words: 'InputType ClassicInput InputBase',
  deprecated: true,
}

const SeriesInput = (props: InputFieldProps) => (
  <InputType.Field placeholder="Type here..." style={{ flex: '1 1 190px' }} {...props} />
)

const SIZES = { Base: 'md', Small: 'sm', Large: 'lg' } as const

export default function DeprecatedInputs({ id }: SectionProps) {
  return (
    <Section title="Type inputs (deprecated)" id={id}>
      {Object.entries(SIZES).map(([label, size]) => (
        <Row key={size} label={label}>
          <SeriesInput size={size} label="Primary" text={<ClassicIcon icon="search" style="text-shade-4 ml-5" />} />
          <SeriesInput
            size={size}
            label="Error"
            invalid
            error="Please enter a valid email"
            defaultValue="mara.lind"
            afterText={<ClassicIcon icon="pen" style="text-shade-4 mr-5" />}
          />
          <SeriesInput size={size} label="Disabled" primary disabled placeholder="Mara Lind" />
          <View style={['flex items-end', { flex: '1 1 190px' }]}>
            <SeriesInput
              size={size}
              label="Other"
              inputStyle={{ borderTopRightRadius: 0, borderBottomRightRadius: 0, borderRightWidth: 0 }}
            />
            <ClassicButton
              {...{ size }}
              danger
              plain
              text="see details..."
              textStyle="text-xs text-wrap-none"
              style={{ borderRadius: '0 4px 4px 0', marginBottom: 27 }}
            />
          </View>
        </Row>
      ))}
    </Section>
  )
}
