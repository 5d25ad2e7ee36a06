import { areDatabasesLasting } from '../platform/page-renewal'
import { isWebKit } from '../platform/platform'
import { isFullDisk } from '../storage/disk-space'
import { tellSuccess, tellUser } from '../storage/tell-user'
import { setUnsaved } from '../storage/unsaved-work'
import { clamp } from '../values/numbers'

/** A crash costs the changes of the last moment: that is as short as it can be without saving all the time. */
const MIN_SAVE_DELAY_MS = 50
const MAX_SAVE_DELAY_MS = 400
/** Between two saves, so many times as long as the one before took. */
const SAVE_PAUSE = 5
const RETRY_DELAY_MS = 10_000
/** What the user is told about when it fails */
const SAVING = 'saving'

function adviceFor(failure: unknown): string {
  const isInVain = isWebKit() && (failure as Partial<Error>).name === 'UnknownError'
  if (!isInVain) return 'Keep this page open; it tries again.'
  // The next page finds the changes in the local storage, if it finds anything.
  return areDatabasesLasting()
    ? 'Load this page again to go on.'
    : 'Download your documents before you close this page.'
}

function describeFailure(failure: unknown): string {
  if (isFullDisk(failure)) {
    return 'This device has no space left, so your latest changes are not saved. Free some space and keep this page open.'
  }
  return `Your latest changes could not be saved on this device. ${adviceFor(failure)}`
}

/** When the state is saved, and what the user hears when that fails */
export class SaveSchedule {
  isPaused = true
  readonly #save: () => Promise<void>
  #timer: ReturnType<typeof setTimeout> | undefined
  #delay = MIN_SAVE_DELAY_MS
  #isFailing = false

  constructor(save: () => Promise<void>) {
    this.#save = save
  }

  saveSoon(delay = this.#delay): void {
    if (this.isPaused || this.#timer !== undefined) return
    this.#timer = setTimeout(() => {
      this.#timer = undefined
      this.saveInBackground()
    }, delay)
  }

  saveInBackground(): void {
    this.#save().catch((failure) => {
      console.error('Saving the state failed', failure)
      // First, for the message changes the state, too.
      this.saveSoon(RETRY_DELAY_MS)
      if (!this.#isFailing) tellUser(describeFailure(failure), SAVING)
      this.setFailing(true)
    })
  }

  noteDuration(ms: number): void {
    this.#delay = clamp(SAVE_PAUSE * ms, MIN_SAVE_DELAY_MS, MAX_SAVE_DELAY_MS)
  }

  setFailing(isFailing: boolean): void {
    if (this.#isFailing && !isFailing) tellSuccess(SAVING)
    this.#isFailing = isFailing
    setUnsaved('state', isFailing)
  }
}
