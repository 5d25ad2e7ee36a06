import type { ToolDefinition } from '@/annotations/tool-catalogue'
import { canvasToolUpdate } from '@/canvas/toolbox/current-tool'
import { closeToolMenu } from '@/canvas/toolbox/tool-menu'
import { Dialog } from '@/ui/kit/dialog/dialog'
import { showDialog } from '@/ui/kit/dialog/shown-dialog'
import { InkSignature } from './ink-signature'

/** The next press on a page places it, and doesn't only close the tool's panel. */
export function placeSignature(tool: ToolDefinition, signatureId: string): void {
  canvasToolUpdate(tool, { signatureId })
  closeToolMenu()
}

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
            placeSignature(tool, id)
            onClose()
          }}
        />
      </Dialog.Content>
    </Dialog.Root>
  ))
