import { useState } from 'react'
import { useAppForm } from '@/ui/kit/form/app-form'
import { FormRoot } from '@/ui/kit/form/fields'
import { fieldValidators, validateMaxLength, validateRequired } from '@/ui/kit/form/validators'
import { Editable } from '@/ui/kit/input/editable'
import { SearchInput } from '@/ui/kit/input/extendable-input'
import { Input, TextArea } from '@/ui/kit/input/input'
import { NumberInput, PlusMinusInput } from '@/ui/kit/input/number-input'
import { Heading, Row, Section, type SectionProps } from '../section'
import type { SectionEntry } from '../section-table'

export const entry: SectionEntry = {
  group: 'atoms',
  id: 'input',
  title: 'Inputs',
  words: 'form text number search Editable TextArea field',
}

function SampleForm() {
  const form = useAppForm({
    defaultValues: { sample: '', pages: '1-5, 12, 30', editable: 'editable content' },
    onSubmit: ({ value }) => window.alert(JSON.stringify(value)),
  })
  return (
    <form.AppForm>
      <FormRoot className="flex max-w-80 flex-col gap-4">
        <form.AppField
          name="sample"
          validators={fieldValidators({ validate: [validateRequired, validateMaxLength(20)] })}
        >
          {(field) => <field.LabelInputField label="Bog standard input" placeholder="At most 20 characters" />}
        </form.AppField>
        <form.AppField name="pages">
          {(field) => <field.LabelInputField label="Pages" error="max page is 24" />}
        </form.AppField>
        <form.AppField name="editable">
          {(field) => (
            <Editable
              aria-label="Editable"
              value={field.state.value}
              onValueChange={field.handleChange}
              triggerPlaceholder="Nothing yet"
            />
          )}
        </form.AppField>
        <form.Submit cta plain pill primary size="sm" className="self-end">
          Apply
        </form.Submit>
      </FormRoot>
    </form.AppForm>
  )
}

function Numbers() {
  const [value, setValue] = useState<string | number>(4)
  return (
    <Row label="Numbers">
      <NumberInput aria-label="Custom number input" value={value} onValueChange={setValue} min={0} max={10} />
      <NumberInput aria-label="With an error" value={value} onValueChange={setValue} error />
      <PlusMinusInput aria-label="Copies" value={value} onValueChange={setValue} min={0} max={10} />
    </Row>
  )
}

export default function Inputs({ id }: SectionProps) {
  return (
    <Section title="Inputs" id={id}>
      <Heading
        title="Form"
        note="Editable inputs have odd behavior with form labels, so we recommend using plain text instead"
      />
      <SampleForm />
      <Heading title="Fields" />
      <Row label="States">
        <Input aria-label="Subject" ghost outline placeholder="Subject" />
        <Input aria-label="Filled" ghost outline defaultValue="Fire doors" />
        <Input aria-label="Wrong" ghost outline error defaultValue="Fire doors" />
        <Input aria-label="Disabled" ghost outline disabled defaultValue="Fire doors" />
      </Row>
      <Row label="Sizes">
        {(['xs', 'sm', 'md', 'lg'] as const).map((size) => (
          <Input key={size} aria-label={size} ghost outline size={size} defaultValue={size} inputSize={8} />
        ))}
      </Row>
      <Row label="Text area">
        <TextArea aria-label="Comment" ghost outline rows={3} defaultValue={'Door opens into the route,\nsee 2.14'} />
      </Row>
      <Numbers />
      <Row label="Search">
        <SearchInput
          placeholder="Keyword search"
          showClearButton
          className="w-64"
          onClear={() => window.alert('maybe clear value, could show a warning, ...')}
        />
      </Row>
    </Section>
  )
}
