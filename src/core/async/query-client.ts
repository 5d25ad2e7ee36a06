import { QueryClient } from '@tanstack/react-query'
import { MINUTE_MS } from '../values/numbers'

/** The one cache of what was fetched from servers. */
export const queryClient = new QueryClient({
  defaultOptions: { queries: { retry: 2, staleTime: 5 * MINUTE_MS } },
})
