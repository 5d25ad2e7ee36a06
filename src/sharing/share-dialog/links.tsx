import { useState } from 'react'
import { copyShareLink, GIVEN_ROLES, getRoleText, revokeShareLinkAndNotify } from '@/document-actions/share-access'
import type { DocumentRecord } from '@/documents/store/document-records'
import type { DocumentRole } from '@/documents/store/role-permissions'
import { ICON_DEFINITIONS } from '@/ui/icons/icon-definitions'
import { QlIcon } from '@/ui/icons/ql-icon'
import { Button } from '@/ui/kit/button/button'
import { Input } from '@/ui/kit/input/input'
import { Loading } from '@/ui/kit/loading'
import { PopConfirm } from '@/ui/kit/popover'
import { translate } from '@/ui/messages/lookup'
import { DocumentOwner } from './people'

/** Copies a link; where the browser refuses, it stands in a field to be copied by hand. */
export function useLinkCopy(documentId: string) {
  const [uncopied, setUncopied] = useState<string>()
  const copy = async (role: DocumentRole) => setUncopied(await copyShareLink({ documentId, role }))
  const field = uncopied && (
    <div className="text-xs text-fore-200">
      Your browser didn’t copy the link. Copy it from here:
      <Input
        outline
        aria-label="Share link"
        readOnly
        autoFocus
        value={uncopied}
        className="mt-1 w-full"
        onFocus={(event) => event.currentTarget.select()}
      />
    </div>
  )
  return { copy, field }
}

interface LinkSettingProps {
  readonly document: DocumentRecord
  readonly role: DocumentRole
}

function LinkSetting({ document, role }: LinkSettingProps) {
  const { copy, field } = useLinkCopy(document.id)
  const link = document.shareLinks?.[role] as string | null | undefined
  return (
    <li className="border-b border-fore-500 py-2 last:border-0">
      <div className="flex items-center gap-x-3 max-md:flex-wrap max-md:justify-end">
        <QlIcon icon={ICON_DEFINITIONS.openExternal} width={16} className="mx-2 shrink-0 text-lime-600" />
        <div className="min-w-0 grow max-md:basis-[calc(100%-4rem)]">
          <div className="text-sm font-medium">{`${getRoleText(role)} link`}</div>
          <div className="truncate text-xs text-fore-200">{link || "The link is generated when you click 'Copy'"}</div>
        </div>
        {link && (
          <PopConfirm
            title="Are you sure?"
            description="This action cannot be undone."
            onConfirm={() => revokeShareLinkAndNotify({ documentId: document.id, role })}
          >
            <Button danger size="sm" className="shrink-0">
              {translate('share.modal.button.revokeLink')}
            </Button>
          </PopConfirm>
        )}
        <Button size="sm" className="shrink-0 font-medium text-primary-500" onClick={() => copy(role)}>
          {translate('share.modal.button.copyLink')}
        </Button>
      </div>
      {field}
    </li>
  )
}

/** A link for each role: whoever opens it gets that role. */
export function ShareLinkSettings({ document }: { readonly document: DocumentRecord }) {
  return (
    <div className="flex min-h-0 grow flex-col gap-4 overflow-y-auto">
      <div>
        <h2 className="text-2xl font-semibold">{translate('share.modal.setting.title')}</h2>
        <p className="text-sm text-fore-200">{translate('share.modal.setting.description')}</p>
      </div>
      {document.shareLinks ? (
        <>
          <section>
            <h3 className="text-xs font-semibold text-fore-200">Document Owner</h3>
            <DocumentOwner document={document} />
          </section>
          <section>
            <h3 className="text-xs font-semibold text-fore-200">Link Settings</h3>
            <ul>
              {GIVEN_ROLES.map((role) => (
                <LinkSetting key={role} document={document} role={role} />
              ))}
            </ul>
          </section>
        </>
      ) : (
        <Loading className="mx-auto my-8" width={24} />
      )}
    </div>
  )
}
