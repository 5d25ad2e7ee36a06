import { Button } from '@/ui/kit/button/button'
import { Loading } from '@/ui/kit/loading'
import { T } from '@/ui/messages/lookup'
import { formatFileTypes } from '../../quick-tools'
import { BUILDER_FILES, useBuilder } from '../builder-state'
import { BUILDER_ACTIONS } from '../modes'
import { FolderDrawing } from './folder-drawing'

const TYPES = formatFileTypes(BUILDER_FILES.accept)

/** Where there are no pages yet: the way to the first files */
export function FilePicker() {
  const { mode, pickFiles, isBusy } = useBuilder()
  return (
    // biome-ignore lint/a11y/useKeyWithClickEvents: keys reach the button in it.
    // biome-ignore lint/a11y/noStaticElementInteractions: the button in it says what it does.
    <div
      className="m-3 flex min-h-0 flex-1 cursor-pointer flex-col items-center justify-center gap-3 overflow-auto rounded-xl border-2 border-fore-400/50 border-dashed bg-back-200 p-6 text-center hover:border-primary-500"
      onClick={() => pickFiles()}
    >
      <FolderDrawing />
      <h2 className="font-semibold text-lg pointer-coarse:hidden">
        <T t="builder.empty.title" />
      </h2>
      <Button
        cta
        plain
        color="primary"
        shape="pill"
        size="sm"
        disabled={isBusy}
        className="text-sm"
        onClick={(event) => {
          event.stopPropagation()
          pickFiles()
        }}
      >
        {isBusy && <Loading className="mr-2" />}
        <span className="pointer-coarse:hidden">
          <T t="builder.empty.button" />
        </span>
        <span className="not-pointer-coarse:hidden">
          <T t="builder.action.open" mode={BUILDER_ACTIONS[mode].purpose} />
        </span>
      </Button>
      <p className="text-fore-200 text-xs pointer-coarse:hidden">
        <b className="block font-semibold text-fore-100">
          <T t="builder.empty.description.line1" />
        </b>
        <T t="builder.empty.description.line2" />
      </p>
      <p className="mt-2 text-2xs text-fore-200">
        <T t="builder.empty.description.mimeTypes" mimeTypes={TYPES} />
      </p>
    </div>
  )
}
