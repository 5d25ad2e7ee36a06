import { UploadFailed, UploadInProgress, UploadSuccessful } from '@/shell/settings/member-invites/upload-rows'
import { Section, type SectionProps } from '../section'
import type { SectionEntry } from '../section-table'

export const entry: SectionEntry = {
  group: 'molecules',
  id: 'uploading',
  title: 'Upload progress',
  words: 'UploadInProgress UploadSuccessful UploadFailed file row',
}

const tell = (message: string) => () => window.alert(message)

export default function Uploadings({ id }: SectionProps) {
  return (
    <Section title="Upload progress" id={id} contentStyle="flex max-w-xl flex-col gap-3">
      <UploadInProgress filename="aFileUploading.ext" size={100} progress={50} onCancel={tell('cancelling upload')} />
      <UploadSuccessful filename="aFileUploaded.ext" onDelete={tell('deleting item')} />
      <UploadFailed
        filename="aFileUploaded.ext"
        onDismiss={tell('deleting item')}
        onRetry={tell('restarting upload')}
      />
    </Section>
  )
}
