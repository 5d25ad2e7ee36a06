import { AccountMenu } from '@/account/account-menu'
import { ICON_DEFINITIONS } from '@/ui/icons/icon-definitions'
import { Logo } from '@/ui/icons/logo'
import { QlIcon } from '@/ui/icons/ql-icon'
import { Button } from '@/ui/kit/button/button'
import { OpenCreateMenu } from './open-create-menu'

/** The same bar as above a document, dark in both themes; the mark stands on the page that it leads to. */
export const DashboardHeader = () => (
  <div className="shrink-0 [--mark:#182347] [--page:rgb(var(--back-100))] dark:[--mark:#fff]">
    <header className="dark flex h-10 items-center bg-back-200 pr-2 text-fore-100">
      <span className="flex h-full w-[42px] items-center justify-center rounded-tr-xl bg-(--page)">
        <Logo auto width={16} className="text-(--mark)" />
      </span>
      <div className="ml-auto flex items-center gap-2">
        <OpenCreateMenu>
          <Button
            size={null}
            className="h-control shrink-0 justify-center gap-1.5 rounded-md px-2.5 text-sm text-fore-200"
          >
            <QlIcon icon={ICON_DEFINITIONS.add} width={12} />
            New
          </Button>
        </OpenCreateMenu>
        <AccountMenu />
      </div>
    </header>
  </div>
)
