import { appConfig, ENVIRONMENTS, isOutsideMakerDomain } from '@/core/platform/environment'
import { Button } from '@/ui/kit/button/button'
import { Select } from '@/ui/kit/select/select'
import { switchEnvironment } from './reset-app'

/** Those that somebody has filled in */
const NAMES = Object.entries(ENVIRONMENTS).flatMap(([name, { apiUrl }]) => (apiUrl ? name : []))

/** Leads a test deployment to other services. */
export function EnvironmentSwitch() {
  if (!isOutsideMakerDomain() || NAMES.length === 0) return null
  return (
    <section className="flex flex-col gap-2 text-sm">
      <h3 className="font-semibold text-lg">Environment</h3>
      <p className="text-fore-200">** wipes local data **</p>
      <div className="flex gap-2">
        <Select.Root value={appConfig.env} onValueChange={(name) => void switchEnvironment(name)}>
          <Select.TriggerButton ghost outline size="sm" aria-label="Environment" className="min-w-40" />
          <Select.Content>
            {NAMES.map((name) => (
              <Select.Item key={name} value={name}>
                {name}
              </Select.Item>
            ))}
          </Select.Content>
        </Select.Root>
        {localStorage.getItem('env') && (
          <Button color="danger" size="sm" onClick={() => switchEnvironment(null)}>
            Clear
          </Button>
        )}
      </div>
    </section>
  )
}
