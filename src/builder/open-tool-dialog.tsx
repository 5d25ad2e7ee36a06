import { lazyPart } from '@/core/async/load-part'
import { showDialog } from '@/ui/kit/dialog/shown-dialog'

const ToolDialog = lazyPart(async () => (await import('./pdf-tools/tool-page/tool-dialog')).ToolDialog)

/** Shows the PDF tools over the screen: all of them, or the named one at work. */
export const openToolDialog = (tool?: string): void => showDialog((props) => <ToolDialog {...props} tool={tool} />)
