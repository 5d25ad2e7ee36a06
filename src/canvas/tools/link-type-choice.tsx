import { ICON_DEFINITIONS, type IconDefinition } from '@/ui/icons/icon-definitions'
import { QlIcon } from '@/ui/icons/ql-icon'
import { RadioGroup } from '@/ui/kit/radio-group/radio-group'
import { messageText } from '@/ui/messages/lookup'

/** Where links of this application can lead */
export type LinkType = 'website' | 'page' | 'area'

const ICONS: Readonly<Record<LinkType, IconDefinition>> = {
  website: ICON_DEFINITIONS.web,
  page: ICON_DEFINITIONS.page,
  area: ICON_DEFINITIONS.rectangleArea,
}

interface LinkTypeChoiceProps {
  readonly size: 'xs' | 'sm'
  readonly value: LinkType
  readonly onChange: (type: LinkType) => void
}

export const LinkTypeChoice = ({ size, value, onChange }: LinkTypeChoiceProps) => (
  <RadioGroup.Root
    size={size}
    className="flex-wrap"
    aria-label={messageText('canvas.hyperlink.form.label.linkTo')}
    value={value}
    onValueChange={(next) => onChange(next as LinkType)}
  >
    {(Object.keys(ICONS) as LinkType[]).map((type) => (
      <RadioGroup.Item key={type} value={type} className="gap-1.5">
        <QlIcon icon={ICONS[type]} width={13} />
        {messageText(`canvas.hyperlink.type.${type}`)}
      </RadioGroup.Item>
    ))}
  </RadioGroup.Root>
)
