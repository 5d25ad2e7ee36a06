import { getUserSetting } from '@/account/settings'
import { updateUserSettingsAction } from '@/account/settings-changes'
import { dispatch, useStoreSelector } from '@/core/store/access'
import { ICON_DEFINITIONS } from '@/ui/icons/icon-definitions'
import { QlIcon } from '@/ui/icons/ql-icon'
import { translate } from '@/ui/messages/lookup'
import { PanelOption } from '../../panels/side-panel/panel-config'
import { ControlPopover, type ControlProps } from './control-popover'

const TARGETS = [
  { key: 'snapToAnnotations', label: 'Snap to annotations', icon: ICON_DEFINITIONS.pen },
  { key: 'snapToContent', label: 'Snap to content', icon: ICON_DEFINITIONS.page },
] as const

/** Bright while it works. When it works for one kind only, that stands in the corner. */
function SnappingIcon({ targets }: { readonly targets: readonly (typeof TARGETS)[number][] }) {
  const [only] = targets.length === 1 ? targets : []
  return (
    <span className={`relative ${targets.length === 0 ? 'opacity-40' : ''}`}>
      <QlIcon icon={ICON_DEFINITIONS.snap} width={16} />
      {only && (
        <span className="absolute -right-1.5 -bottom-1 rounded-xs bg-back-100 p-px">
          <QlIcon icon={only.icon} width={8} />
        </span>
      )}
    </span>
  )
}

/** To what the tools snap: to other markups, to the lines of the page, to both or to nothing */
export function SnappingSettingsButton(props: ControlProps) {
  const toAnnotations = useStoreSelector(getUserSetting('snapToAnnotations'))
  const toContent = useStoreSelector(getUserSetting('snapToContent'))
  const isOn = { snapToAnnotations: toAnnotations, snapToContent: toContent }
  return (
    <ControlPopover
      {...props}
      name="snapping"
      label={translate('canvas.snapping')}
      icon={<SnappingIcon targets={TARGETS.filter(({ key }) => isOn[key])} />}
    >
      <div className="flex w-60 flex-col p-2 text-xs">
        <h3 className="mx-1.5 mt-1 mb-1 text-sm font-semibold">Annotation Snapping</h3>
        {TARGETS.map(({ key, label, icon }) => (
          <PanelOption
            key={key}
            icon={icon}
            label={label}
            value={isOn[key]}
            onValueChange={(value) => void dispatch(updateUserSettingsAction({ [key]: value }))}
          />
        ))}
      </div>
    </ControlPopover>
  )
}
