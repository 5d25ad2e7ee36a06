import { ICON_DEFINITIONS } from '@/ui/icons/icon-definitions'
import { QlIcon } from '@/ui/icons/ql-icon'
import { Button } from '@/ui/kit/button/button'
import { OpenCreateMenu } from './late-parts'

/** The way to all that isn't in the list yet */
export const CreateButton = ({ size = 32 }: { readonly size?: number }) => (
  <OpenCreateMenu>
    <Button
      size={null}
      plain
      color="primary"
      aria-label="Open or create"
      title="Open or create"
      className="shrink-0 justify-center rounded-full"
      style={{ width: size, height: size }}
    >
      <QlIcon icon={ICON_DEFINITIONS.plus} width={size / 2} />
    </Button>
  </OpenCreateMenu>
)
