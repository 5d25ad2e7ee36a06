import type { ReactNode } from 'react'
import { isCurrentUserStaff } from '@/account/profile'
import { APP_VERSION } from '@/core/diagnostics/app-version'
import { appPlatform } from '@/core/platform/platform'
import { useStoreSelector } from '@/core/store/access'
import { ICON_DEFINITIONS, type IconDefinition } from '@/ui/icons/icon-definitions'
import { QlIcon } from '@/ui/icons/ql-icon'
import { Button, type ButtonProps } from '@/ui/kit/button/button'
import { type MessageKey, translate } from '@/ui/messages/lookup'
import { type HelpDialog, openHelp } from '../help-dialog'

interface MenuItemProps extends ButtonProps {
  readonly icon: IconDefinition
  readonly heading: ReactNode
  readonly subheading: ReactNode
}

const MenuItem = ({ icon, heading, subheading, ...rest }: MenuItemProps) => (
  <Button size={null} className="w-full items-start gap-3 whitespace-normal rounded-md p-2.5 text-left" {...rest}>
    <span className="flex w-6 shrink-0 justify-center pt-0.5 text-fore-200">
      <QlIcon icon={icon} width={20} />
    </span>
    <span className="min-w-0">
      <span className="block font-semibold text-sm">{heading}</span>
      <span className="block font-normal text-fore-200 text-xs">{subheading}</span>
    </span>
  </Button>
)

type ItemName = 'keyboard' | 'whatsNew' | 'suggestion' | 'reportIssue' | 'androidSuggestion'

type Item = readonly [HelpDialog, IconDefinition, ItemName]

const ITEMS: readonly Item[] = [
  ['shortcuts', ICON_DEFINITIONS.keyboard, 'keyboard'],
  ['news', ICON_DEFINITIONS.infoAlt, 'whatsNew'],
]
const FEEDBACK_ITEMS: readonly Item[] = [
  ['suggestion', ICON_DEFINITIONS.suggestion, 'suggestion'],
  ['issue', ICON_DEFINITIONS.feedback, 'reportIssue'],
]
/** The phone's application is on trial: one form takes both, and says on which device. */
const PHONE_FEEDBACK_ITEMS: readonly Item[] = [['phoneFeedback', ICON_DEFINITIONS.feedback, 'androidSuggestion']]

const text = (name: ItemName, part: 'Heading' | 'Subheading') =>
  translate(`canvas.learningHub.${name}${part}` satisfies MessageKey)

/** Where somebody finds help, and how they say what is missing */
export function HelpItems({ onChoose }: { readonly onChoose?: () => void }) {
  const isStaff = useStoreSelector(isCurrentUserStaff)
  const open = (dialog: HelpDialog) => () => {
    onChoose?.()
    openHelp(dialog)
  }
  return (
    <>
      {[...ITEMS, ...(appPlatform() === 'phone' ? PHONE_FEEDBACK_ITEMS : FEEDBACK_ITEMS)].map(
        ([dialog, icon, name]) => (
          <MenuItem
            key={dialog}
            icon={icon}
            heading={text(name, 'Heading')}
            subheading={text(name, 'Subheading')}
            onClick={open(dialog)}
          />
        ),
      )}
      {isStaff && (
        <MenuItem
          icon={ICON_DEFINITIONS.cog}
          heading="Developer"
          subheading="Engine, stored state and features on trial"
          onClick={open('developer')}
        />
      )}
      <p className="px-2.5 pt-1 text-2xs text-fore-300">Version {APP_VERSION}</p>
    </>
  )
}
