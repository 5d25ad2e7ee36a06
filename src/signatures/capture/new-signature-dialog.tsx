import type { ToolDefinition } from '@/annotations/tool-catalogue'
import { canvasToolUpdate } from '@/canvas/toolbox/current-tool'
import { Dialog } from '@/ui/kit/dialog/dialog'
import { showDialog } from '@/ui/kit/dialog/shown-dialog'
import { InkSignature } from './ink-signature'

/** Makes a signature, which the tool places from then on. */
export const openNewSignature = (tool: ToolDefinition): void =>
  showDialog(({ open, onClose }) => (
    <Dialog.Root open={open} onOpenChange={(isOpen) => isOpen || onClose()}>
      <Dialog.Content mode="dark" focusTrap={false} aria-describedby={undefined} className="p-5">
        <Dialog.Close className="absolute top-3 right-3" />
        <InkSignature
          color={tool.color}
          setColor={(color) => canvasToolUpdate(tool, { color })}
          onDone={({ id }) => {
            canvasToolUpdate(tool, { signatureId: id })
            onClose()
          }}
        />
      </Dialog.Content>
    </Dialog.Root>
  ))
