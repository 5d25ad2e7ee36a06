import { LogoWatermark } from '../icons/logo'
import { Button } from '../kit/button/button'
import { RouterLink } from '../kit/link'
import { FailureView } from './failure-view'

/** The page of addresses that lead nowhere. */
export const NotFoundView = () => (
  <FailureView className="bg-back-100" icon={<LogoWatermark />} title="Oh-oh, looks like you got lost...">
    <Button asChild variant="plain" color="primary" shape="pill">
      <RouterLink to="/">Go back home</RouterLink>
    </Button>
  </FailureView>
)
