import { View } from '@/ui/kit/view'
import { ClassicButton } from '@/ui/older-kits/button/classic-button'
import { ClassicIcon } from '@/ui/older-kits/classic-icon'
import type { InputTypeProps } from '@/ui/older-kits/input/input-box'
import type { InputFieldProps } from '@/ui/older-kits/input/input-field'
import { InputType } from '@/ui/older-kits/input/input-type'
import { Messages } from '@/ui/toasts/toast-banners'
import { FileArea } from '../deprecated/file-area'
import { InviteForm, OpenFileButton } from '../deprecated/invite-form'
import { Heading, Row, Section, type SectionProps } from '../section'
import type { SectionEntry } from '../section-table'

export const entry: SectionEntry = {
  group: 'atoms',
  id: 'inputDeprecated',
  title: 'Inputs (deprecated)',
  words: 'InputType ClassicInput InputBase ClassicForm OpenFileInput ClassicProgressBar ClassicProgressPie',
  deprecated: true,
}

const SeriesInput = (props: InputFieldProps) => (
  <InputType.Field placeholder="Type here..." style={{ flex: '1 1 190px' }} {...props} />
)

/** A button joined to the end of the field */
const WithDetails = (props: InputTypeProps) => (
  <View style="flex">
    <InputType {...props} style={{ borderRadius: '4px 0 0 4px', borderRightWidth: 0 }} />
    <ClassicButton
      size={props.size}
      danger
      plain
      text="see details..."
      textStyle="text-xs text-wrap-none"
      style={{ borderRadius: '0 4px 4px 0' }}
    />
  </View>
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
          <SeriesInput size={size} label="Other" renderInput={WithDetails} />
        </Row>
      ))}
      <Heading title="In a form" note="A server may refuse it: this e-mail address is taken." />
      <InviteForm />
      <Heading title="Files and progress" />
      <Row label="Files">
        <OpenFileButton />
        <FileArea />
      </Row>
      <Messages />
    </Section>
  )
}
