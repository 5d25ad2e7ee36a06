import { retry } from './calls'

/** For parts that are fetched while the page is open: a moment without a network must not cost the whole page. */
export const loadPart = <Part>(load: () => Promise<Part>): Promise<Part> =>
  retry(load, { attempts: 4, timeout: 250, backoffMultiplier: 2 })
