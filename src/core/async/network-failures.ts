// Browsers name these failures by their text alone, each by its own.
const FETCH_FAILURE_MESSAGES = {
  safari: 'Load failed',
  chrome: 'Failed to fetch',
  firefox: 'NetworkError when attempting to fetch resource',
}

const MODULE_IMPORT_FAILURE_MESSAGES = {
  safari: 'Importing a module script failed',
  chrome: 'Failed to fetch dynamically imported module',
  firefox: 'error loading dynamically imported module',
}

function matches(message: string | null | undefined, table: Record<string, string>): boolean {
  const text = message?.toLowerCase() ?? ''
  return text !== '' && Object.values(table).some((entry) => text.includes(entry.toLowerCase()))
}

/** The request never reached its server: worth trying again. @public */
export function isNetworkFetchError(message: string | null | undefined): boolean {
  return matches(message, FETCH_FAILURE_MESSAGES)
}

/** Code of the application could not be loaded, usually since a new version replaced it: a reload helps. */
export function isModuleImportError(message: string | null | undefined): boolean {
  return matches(message, MODULE_IMPORT_FAILURE_MESSAGES)
}
