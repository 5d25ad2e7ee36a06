import { canvasToolUpdate, selectCurrentToolRecord } from '@/canvas/toolbox/current-tool'
import { loadPart } from '@/core/async/load-part'
import { useWindowEvent } from '@/core/hooks/effects'
import { defineShortcut, type KeyName } from '@/core/keyboard/keys'
import { getState } from '@/core/store/access'
import type { RootState } from '@/core/store/root-state'
import { selectSignatures } from '@/sync/signatures'
import type { KeyCommand } from '@/ui/commands/command'
import { useCommandKeys } from '@/ui/commands/command-keys'

const toolInHand = (state: RootState) => {
  const tool = selectCurrentToolRecord(state)
  return tool?.name === 'signature' ? tool : undefined
}

/** With the signature tool in hand, Shift and 1 to 9 choose one of the first signatures, and 0 the last one. */
const COMMANDS = Array.from({ length: 10 }, (_, digit): KeyCommand => {
  const find = (state: RootState) => selectSignatures(state).at(digit - 1)
  return {
    id: `signature ${digit}`,
    label: '!Choose signature',
    shortcuts: [defineShortcut(String(digit) as KeyName, 'shift')],
    hasKeys: (state) => toolInHand(state) !== undefined && find(state) !== undefined,
    run() {
      const [tool, signature] = [toolInHand(getState()), find(getState())]
      if (tool && signature) canvasToolUpdate(tool, { signatureId: signature.id })
    },
  }
})

/** Stands beside the pages: hears the keys, and the tool that has nothing to place yet. */
export function useSignatureTool(): void {
  useCommandKeys(COMMANDS, undefined)
  useWindowEvent('openNewSignature', ({ detail }) => {
    void loadPart(() => import('../capture/new-signature-dialog')).then((part) => part.openNewSignature(detail))
  })
}
