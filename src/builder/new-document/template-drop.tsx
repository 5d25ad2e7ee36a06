import { type DragEvent, useState } from 'react'
import { chooseFile } from '@/core/files/choose-file'
import { PDF_MIME_TYPE } from '@/core/files/file-types'
import { markEvent } from '@/core/messaging/event-marks'
import { cx } from '@/ui/style/class-names'
import { MainButton } from '../main-button'

/** What hangs over it can be used, or can't. */
type Dragged = 'good' | 'bad' | 'none'

const BORDERS: Readonly<Record<Dragged, string>> = {
  good: 'border-primary-500 bg-primary-500/10',
  bad: 'border-negative',
  none: 'border-fore-300',
}

/** While something is dragged, the browser tells its kind, but no name. */
const lookAt = ({ dataTransfer: { items } }: DragEvent): Dragged =>
  [...items].some(({ kind, type }) => kind === 'file' && type === PDF_MIME_TYPE) ? 'good' : 'bad'

/** Takes the PDF that a template is made of. */
export function TemplateDrop({ onFile }: { readonly onFile: (file: File) => void }) {
  const [dragged, setDragged] = useState<Dragged>('none')
  const take = (file: File | undefined) => file && onFile(file)
  function follow(event: DragEvent, next: Dragged) {
    event.preventDefault()
    markEvent(event.nativeEvent, 'dropHandled')
    setDragged(next)
  }
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: whoever can't drop a file finds the button that picks it.
    <div
      className={cx(
        'flex h-50 flex-col items-center justify-center gap-3 rounded-md border border-dashed text-sm',
        BORDERS[dragged],
      )}
      onDragOver={(event) => follow(event, lookAt(event))}
      onDragLeave={() => setDragged('none')}
      onDrop={(event) => {
        follow(event, 'none')
        take(event.dataTransfer.files[0])
      }}
    >
      <span className="pointer-coarse:hidden">Drop your file here or</span>
      <MainButton className="min-h-9 px-4" onClick={async () => take(await chooseFile(PDF_MIME_TYPE))}>
        Browse files
      </MainButton>
    </div>
  )
}
