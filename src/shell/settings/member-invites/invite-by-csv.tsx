import { type DragEvent, useEffect, useRef, useState } from 'react'
import { organizationMemberInvitesPath } from '@/services/endpoints'
import { refusalOf } from '@/services/refusals'
import { buildUploadForm, toUploadError, xhrUpload } from '@/services/upload-requests'
import { Button } from '@/ui/kit/button/button'
import { MAIN_BUTTON } from '@/ui/kit/dialog/dialog-buttons'
import { ModalHeader, SubTitle } from '@/ui/kit/form-blocks'
import { cx } from '@/ui/style/class-names'
import { messageSuccess } from '@/ui/toasts/toasts-slice'
import type { InviteFormProps } from './invite-dialog'
import { UploadFailed, UploadInProgress, UploadUnstarted } from './upload-rows'

const TEMPLATE = `data:text/csv,${encodeURIComponent('Email')}`

/** Some systems call it a spreadsheet, or nothing at all. */
const isCsv = ({ name, type }: File) => type === 'text/csv' || /\.csv$/i.test(name)

function DropZone({ onChoose }: { readonly onChoose: (file: File) => void }) {
  const [isOver, setIsOver] = useState(false)
  const choose = (files: FileList | null) => {
    const file = [...(files ?? [])].find(isCsv)
    if (file) onChoose(file)
  }
  const over = (isInside: boolean) => (event: DragEvent) => {
    event.preventDefault()
    event.stopPropagation()
    setIsOver(isInside)
  }
  return (
    <label
      className={cx(
        'relative flex min-h-28 w-full cursor-pointer flex-col items-center justify-center gap-2 rounded-lg border border-dashed border-fore-300',
        'outline-offset-2 has-focus-visible:outline-2 has-focus-visible:outline-ink-300',
        isOver && 'bg-back-next',
      )}
      onDragOver={over(true)}
      onDragLeave={over(false)}
      onDrop={(event) => {
        over(false)(event)
        choose(event.dataTransfer.files)
      }}
    >
      Drag & Drop or
      <span className="rounded-full bg-ink-400 px-3 py-1 font-semibold text-white">Choose a CSV file</span>
      <input type="file" accept="text/csv,.csv" className="sr-only" onChange={({ target }) => choose(target.files)} />
    </label>
  )
}

/** Sends a list of addresses, which the server reads. */
export function InviteByCsv({ organizationId, onInvited, onClose }: InviteFormProps) {
  const [file, setFile] = useState<File>()
  const [progress, setProgress] = useState<number>()
  const [failure, setFailure] = useState<Error>()
  const abort = useRef<() => void>(undefined)
  useEffect(() => () => abort.current?.(), [])

  function forget(): void {
    const running = abort.current
    abort.current = undefined
    running?.()
    setFile(undefined)
    setProgress(undefined)
    setFailure(undefined)
  }
  function send(): void {
    if (!file) return
    setFailure(undefined)
    setProgress(0)
    const list = new File([file], 'invites.csv', { type: 'text/csv' })
    const form = buildUploadForm(list, { data: { emailNewUser: false, assignLicense: true } })
    abort.current = xhrUpload(organizationMemberInvitesPath({ organizationId }), form, {
      onProgress: setProgress,
      onSuccess() {
        abort.current = undefined
        messageSuccess('Invites sent successfully')
        onInvited()
        onClose()
      },
      onFail(reason) {
        // Whoever cancels knows it.
        if (!abort.current) return
        abort.current = undefined
        setProgress(undefined)
        setFailure(toUploadError(reason))
      },
    })
  }
  function content() {
    if (!file) return <DropZone onChoose={setFile} />
    if (failure) {
      // Another try can't help against what is wrong in the list.
      const reason = refusalOf(failure)
      return (
        <UploadFailed filename={file.name} reason={reason} onDismiss={forget} {...(!reason && { onRetry: send })} />
      )
    }
    if (progress === undefined) return <UploadUnstarted filename={file.name} onCancel={forget} />
    return <UploadInProgress filename={file.name} size={1} progress={progress} onCancel={forget} />
  }
  return (
    <>
      <ModalHeader title="Bulk invite" />
      <SubTitle className="mt-2 mb-4">Import an email list to bulk add members to your company directory</SubTitle>
      {content()}
      <div className="mt-5 flex flex-wrap items-center gap-2">
        <a href={TEMPLATE} download="template.csv" className="mr-auto text-primary-500 underline">
          Download template
        </a>
        <Button cta size="sm" className="text-sm" onClick={onClose}>
          Cancel
        </Button>
        <Button {...MAIN_BUTTON} disabled={!file || progress !== undefined || failure !== undefined} onClick={send}>
          Import
        </Button>
      </div>
    </>
  )
}
