import { getIsCurrentUserAnonymous, signupAction } from '@/account/profile'
import { PALETTES, quickColors } from '@/annotations/palettes'
import type { ToolDefinition } from '@/annotations/tool-catalogue'
import { canvasToolUpdate } from '@/canvas/toolbox/current-tool'
import { dispatch, useStoreSelector } from '@/core/store/access'
import { deleteSignatureAction, getChosenSignature, type Signature } from '@/sync/signatures'
import { ICON_DEFINITIONS } from '@/ui/icons/icon-definitions'
import { QlIcon } from '@/ui/icons/ql-icon'
import { Button } from '@/ui/kit/button/button'
import { IconButton } from '@/ui/kit/button/icon-button'
import { askUser } from '@/ui/kit/dialog/ask-user'
import { DropdownMenu } from '@/ui/kit/menu'
import { Field, PropertyPanelBase } from '@/ui/kit/property-panel'
import { Swatches } from '@/ui/kit/swatches'
import { translate } from '@/ui/messages/lookup'
import { cx } from '@/ui/style/class-names'
import { messageError } from '@/ui/toasts/toasts-slice'
import { openNewSignature, placeSignature } from '../capture/new-signature-dialog'
import { SignaturePicture } from './signature-picture'
import { useSignatures } from './signatures-list'

const COLORS = ['none', ...quickColors(PALETTES.signature)]
const PICTURE = { width: 88, height: 48 }

async function remove({ id }: Signature): Promise<void> {
  try {
    await deleteSignatureAction(id)
  } catch (failure) {
    console.warn('Removing a signature failed', failure)
    messageError('The signature could not be removed. Try again when you are online.', {
      messageId: 'remove signature',
    })
  }
}

async function removeAfterAsking(signature: Signature): Promise<void> {
  const isSure = await askUser({
    title: `Remove ${signature.title ? `“${signature.title}”` : 'this signature'}?`,
    description: 'It will be gone from all your devices. Documents that you signed with it stay as they are.',
    confirmText: 'Remove',
  })
  if (isSure) await remove(signature)
}

interface TileProps {
  readonly signature: Signature
  readonly isActive: boolean
  readonly color: string | undefined
  readonly onClick: () => void
}

function SignatureTile({ signature, isActive, color, onClick }: TileProps) {
  const { title } = signature
  return (
    <div className="flex min-w-0 flex-col gap-1">
      <Button
        size={null}
        aria-label={title || 'Signature'}
        aria-pressed={isActive}
        onClick={onClick}
        className={cx(
          'h-18 w-full justify-center rounded-lg bg-white px-2 hover:bg-white',
          isActive ? 'outline-2 outline-offset-2 outline-ink-400' : 'ring-1 ring-fore-500',
        )}
      >
        <SignaturePicture signature={signature} color={color} {...PICTURE} />
      </Button>
      <div className="flex h-6 items-center gap-1">
        <span className="min-w-0 flex-1 truncate text-xs text-fore-200">{title}</span>
        <DropdownMenu.Root>
          <DropdownMenu.Trigger asChild>
            <IconButton label="More" icon={ICON_DEFINITIONS.ellipsis} className="size-6 rounded-full" />
          </DropdownMenu.Trigger>
          <DropdownMenu.Content>
            <DropdownMenu.IconItem icon={ICON_DEFINITIONS.trash} onSelect={() => void removeAfterAsking(signature)}>
              Remove
            </DropdownMenu.IconItem>
          </DropdownMenu.Content>
        </DropdownMenu.Root>
      </div>
    </div>
  )
}

const EmptyState = ({ onClick }: { readonly onClick: () => void }) => (
  <Button
    size={null}
    onClick={onClick}
    className="flex w-full flex-col items-center gap-1 rounded-xl bg-back-200 p-5 text-center"
  >
    <QlIcon icon={ICON_DEFINITIONS.signature} width={48} className="text-fore-300" />
    <span className="font-semibold">{translate('canvas.toolProp.signature.empty.title')}</span>
    <span className="text-xs font-normal text-fore-200">
      {translate('canvas.toolProp.signature.empty.description')}
    </span>
    <span className="mt-2 rounded-full bg-ink-400 px-4 py-1 text-sm text-white">
      {translate('canvas.toolProp.signature.empty.button')}
    </span>
  </Button>
)

/** The user's signatures, and which of them the tool places */
export function SignatureBank({ tool }: { readonly tool: ToolDefinition }) {
  const signatures = useSignatures()
  const isGuest = useStoreSelector(getIsCurrentUserAnonymous)
  const chosen = useStoreSelector(getChosenSignature(tool))
  const { color = 'none' } = tool
  const add = () => openNewSignature(tool)
  return (
    <PropertyPanelBase>
      {!chosen && <EmptyState onClick={add} />}
      {signatures.length > 0 && (
        <Field
          label="Free hand signatures"
          actions={
            <Swatches
              label="Color"
              colors={COLORS}
              value={color}
              size={20}
              onValueChange={(next) => canvasToolUpdate(tool, { color: next })}
            />
          }
        >
          <div className="grid grid-cols-[repeat(auto-fill,minmax(100px,1fr))] gap-3 p-1">
            {signatures.map((signature) => (
              <SignatureTile
                key={signature.id}
                signature={signature}
                isActive={signature === chosen}
                color={color}
                onClick={() => placeSignature(tool, signature.id)}
              />
            ))}
            <Button
              size={null}
              onClick={add}
              className="h-18 justify-center rounded-lg border border-dashed border-fore-400 text-xs text-fore-200"
            >
              Add signature
            </Button>
          </div>
          {isGuest && (
            <Button size="sm" plain primary className="justify-center" onClick={() => dispatch(signupAction({}))}>
              Save
            </Button>
          )}
        </Field>
      )}
    </PropertyPanelBase>
  )
}
