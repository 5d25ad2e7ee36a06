import type { ReactNode } from 'react'
import { ICON_DEFINITIONS } from '@/ui/icons/icon-definitions'
import { QlIcon } from '@/ui/icons/ql-icon'
import { Button } from '@/ui/kit/button/button'
import { useAppForm } from '@/ui/kit/form/app-form'
import { FormRoot } from '@/ui/kit/form/fields'
import { fieldValidators, validateRequired } from '@/ui/kit/form/validators'
import { InviteDialog } from '../in-use/invite-dialog'
import { PageScaleDialog } from '../in-use/page-scale-dialog'
import { ColorPopover, EditMenu } from '../in-use/popups'
import { Heading, Section, type SectionProps } from '../section'
import type { SectionEntry } from '../section-table'
import { Skeleton } from '../skeleton'

export const entry: SectionEntry = {
  group: 'demo',
  id: 'in-use',
  title: 'In use',
  words: 'dialog form menu color empty loading failed screen',
}

function Panel({ title, children }: { title: string; children: ReactNode }) {
  return (
    <div>
      <Heading title={title} />
      <div className="border-fore-500 h-79 overflow-hidden rounded-2xl border">{children}</div>
    </div>
  )
}

function Message({
  icon,
  title,
  text,
  children,
}: {
  icon: ReactNode
  title: string
  text: string
  children: ReactNode
}) {
  return (
    <div className="flex h-full flex-col items-center justify-center gap-2 px-6 text-center">
      {icon}
      <h4 className="mt-1 text-xl font-semibold">{title}</h4>
      <p className="text-fore-200 max-w-80 text-sm text-balance">{text}</p>
      <div className="mt-3 flex flex-wrap justify-center gap-3">{children}</div>
    </div>
  )
}

const BAR_WIDTHS = ['62%', '44%', '56%', '38%', '66%', '48%', '52%']

function LoadingList() {
  return (
    <ul aria-label="Loading documents">
      {BAR_WIDTHS.map((width) => (
        <li key={width} className="border-fore-500 flex h-10 items-center gap-3 border-b px-4">
          <Skeleton className="h-7 w-5" />
          <Skeleton className="h-2.5" style={{ width }} />
          <Skeleton className="ml-auto h-2.5 w-16" />
        </li>
      ))}
    </ul>
  )
}

function PagesForm() {
  const form = useAppForm({ defaultValues: { name: 'Level 2', pages: '' } })
  return (
    <form.AppForm>
      <FormRoot className="grid gap-3.5 p-5" onSubmit={() => form.handleSubmit()}>
        <form.AppField name="name" validators={fieldValidators({ validate: validateRequired })}>
          {(field) => <field.LabelInputField label="Name" />}
        </form.AppField>
        <form.AppField name="pages" validators={fieldValidators({ validate: validateRequired })}>
          {(field) => <field.LabelInputField label="Pages" error="Max page is 24" value="1-5, 12, 30" />}
        </form.AppField>
        <div className="flex justify-end gap-2">
          <Button cta pill muted size="sm">
            Cancel
          </Button>
          <form.Submit cta plain pill primary size="sm">
            Apply
          </form.Submit>
        </div>
      </FormRoot>
    </form.AppForm>
  )
}

export default function InUse({ id, mode }: SectionProps) {
  return (
    <Section title="In use" id={id}>
      <div className="flex flex-wrap gap-3">
        <PageScaleDialog mode={mode} />
        <InviteDialog mode={mode} />
        <ColorPopover mode={mode} />
        <EditMenu mode={mode} />
      </div>
      <div className="mt-6 grid gap-6 sm:grid-cols-2 xl:grid-cols-4">
        <Panel title="Empty">
          <Message
            icon={<QlIcon icon={ICON_DEFINITIONS.localFile} width={40} className="text-fore-300" />}
            title="Unsynced files appear here"
            text="Documents will appear as temporary files until uploaded."
          >
            <Button cta plain pill primary size="sm">
              Open file
            </Button>
            <Button cta outline ghost pill size="sm">
              Create new
            </Button>
          </Message>
        </Panel>
        <Panel title="Loading">
          <LoadingList />
        </Panel>
        <Panel title="Failed, with a way on">
          <Message
            icon={<QlIcon icon={ICON_DEFINITIONS.hiddenDocument} width={40} className="text-fore-300" />}
            title="This document can’t be opened"
            text="The file is damaged near page 12. The pages before it can still be read."
          >
            <Button cta plain pill primary size="sm">
              Open 11 pages
            </Button>
            <Button cta outline ghost pill size="sm">
              Back to documents
            </Button>
          </Message>
        </Panel>
        <Panel title="Form errors">
          <PagesForm />
        </Panel>
      </div>
    </Section>
  )
}
