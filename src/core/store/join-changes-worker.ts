import { createKeyValueStore } from '../storage/key-value-store'
import { joinChanges } from './join-changes'

// Texts of many megabytes are read and written here: on the page, the pen would feel it.
joinChanges(createKeyValueStore(self.name))
  .catch((failure) => console.error('Joining changes into the saved state failed', failure))
  .finally(close)
