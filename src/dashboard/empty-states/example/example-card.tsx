import { PDF_MIME_TYPE } from '@/core/files/file-types'
import { openFile } from '@/document-actions/open-file'
import { Button } from '@/ui/kit/button/button'
import { messageError } from '@/ui/toasts/toasts-slice'
import example from './example.pdf?url'
import picture from './example.webp'

async function openExample(): Promise<void> {
  try {
    const response = await fetch(example)
    if (!response.ok) throw new Error(`The example could not be fetched: ${response.status}`)
    const file = new File([await response.blob()], 'Try it here.pdf', { type: PDF_MIME_TYPE })
    await openFile(file, { withoutAutoUpload: true })
  } catch (failure) {
    console.error('Opening the example failed', failure)
    messageError('The example could not be fetched. Check your connection, then try again.')
  }
}

/** For whoever wants to see what this is before they bring something of their own */
export const ExampleCard = () => (
  <Button
    size={null}
    className="mt-4 w-72 gap-4 rounded-xl border border-fore-500 p-3 text-left whitespace-normal hover:bg-back-200"
    onClick={openExample}
  >
    <img src={picture} alt="" width={56} height={79} className="shrink-0 rounded-[3px] bg-white elevation-xs" />
    <span>
      <span className="block font-semibold text-fore-100 text-sm">Try it on an example</span>
      <span className="mt-0.5 block font-normal text-fore-200 text-xs">
        A floor plan to draw on, to measure and to write beside
      </span>
    </span>
  </Button>
)
