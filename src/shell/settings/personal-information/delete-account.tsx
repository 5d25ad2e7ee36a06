import { useState } from 'react'
import { authLogout } from '@/account/session'
import { getState } from '@/core/store/access'
import { getCurrentUserId } from '@/core/user/current-user'
import { leaveDocumentsToDevice } from '@/documents/store/waiting-documents'
import { deleteAccount } from '@/services/account'
import { ICON_DEFINITIONS } from '@/ui/icons/icon-definitions'
import { QlIcon } from '@/ui/icons/ql-icon'
import { Alert } from '@/ui/kit/alert'
import { Button } from '@/ui/kit/button/button'
import { Dialog } from '@/ui/kit/dialog/dialog'
import { Input } from '@/ui/kit/input/input'
import { Tooltip } from '@/ui/kit/tooltip'
import { messageRefusal } from '@/ui/toasts/toasts-slice'

/** Deletes only for whoever types the address of the account. */
export function DeleteAccountButton({ email }: { readonly email: string }) {
  const [typed, setTyped] = useState('')
  async function remove(): Promise<void> {
    try {
      await deleteAccount()
    } catch (failure) {
      return messageRefusal('deleting account', failure)
    }
    leaveDocumentsToDevice(getCurrentUserId(getState()))
    authLogout()
  }
  return (
    <Dialog.Root onOpenChange={() => setTyped('')}>
      <div className="flex items-center gap-1.5">
        <Dialog.Trigger asChild>
          <Button link size={null} color="danger" className="text-sm underline">
            Permanently delete account
          </Button>
        </Dialog.Trigger>
        <Tooltip
          size="sm"
          contentClassName="w-64"
          content={
            <>
              <b>Deleting account</b>
              <p className="font-normal">
                By deleting your account, you'll no longer have access to any of your cloud documents or be able to log
                in to Quillory PDF
              </p>
            </>
          }
        >
          <Button size={null} aria-label="About deleting the account" className="text-fore-200">
            <QlIcon icon={ICON_DEFINITIONS.infoAlt} width={14} />
          </Button>
        </Tooltip>
      </div>
      <Dialog.Content withBorder={false} className="w-[460px] p-6">
        <Dialog.Close className="absolute top-3 right-3" />
        <QlIcon icon={ICON_DEFINITIONS.warningAlt} width={40} className="mx-auto mb-3 text-negative" />
        <Dialog.Title className="text-center font-semibold text-lg">Permanently delete your account?</Dialog.Title>
        <Dialog.Description className="mt-2 text-center text-fore-200 text-sm">
          You'll no longer have access to any of your cloud documents or be able to log into Quillory PDF.
          <span className="mt-2 block">Documents that you own are deleted for everybody you share them with, too.</span>
        </Dialog.Description>
        {/* biome-ignore lint/a11y/noLabelWithoutControl: the input stands in it. */}
        <label className="mt-5 flex flex-col gap-1.5 text-sm">
          <b>Please enter your email below to confirm.</b>
          <Input ghost size="sm" variant="outline" autoComplete="off" value={typed} onValueChange={setTyped} />
        </label>
        <Button
          cta
          plain
          color="danger"
          shape="pill"
          size="sm"
          className="mx-auto my-5 text-sm"
          disabled={typed !== email}
          onClick={remove}
        >
          Delete account
        </Button>
        <Alert level="danger">
          <b>Warning</b>: This action cannot be undone.
        </Alert>
      </Dialog.Content>
    </Dialog.Root>
  )
}
