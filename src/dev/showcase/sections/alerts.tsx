import { Alert } from '@/ui/kit/alert'
import { Section, type SectionProps } from '../section'
import type { SectionEntry } from '../section-table'

export const entry: SectionEntry = { group: 'molecules', id: 'alerts', title: 'Alerts', words: 'Alert message box' }

export default function Alerts({ id }: SectionProps) {
  return (
    <Section title="Alerts" id={id} contentStyle="flex flex-col gap-3 max-w-3xl">
      <Alert level="info">
        Use an info alert when the user should be informed of something, but has no need for caution.
      </Alert>
      <Alert level="warning">
        Use a warning alert when the user is about to do something dangerous, but possibly correct. Ideally, you should
        also lock such actions behind a confirmation message.
      </Alert>
      <Alert level="danger">Use a danger alert to inform the user that something has gone wrong.</Alert>
      <Alert level="success">Use a success alert to inform the user that something has gone right.</Alert>
      <Alert level="neutral">Use a neutral alert for a remark.</Alert>
      <Alert danger clear>
        Any of them can go without its background.
      </Alert>
    </Section>
  )
}
