/*
 * Measures how long a well-filled dialog takes from the click to its finished layout. The sample
 * is rendered once into a root of its own, then opened and closed five times, and the fastest
 * opening is the figure. Rendering is forced to happen at once, so the time holds the work of
 * React and the layout but no waiting for a frame.
 */
import { flushSync } from 'react-dom'
import { createRoot } from 'react-dom/client'
import { Button } from '@/ui/kit/button/button'
import { Dialog } from '@/ui/kit/dialog/dialog'
import { FormRoot } from '@/ui/kit/form/fields'
import { Input } from '@/ui/kit/input/input'
import { Select } from '@/ui/kit/select/select'
import { ThemeStyleProvider } from '@/ui/style/themes'
import '@/ui/style/global.css'
import { figure } from './figure'

/**
 * Each field brings an input and a button, each choice a select: 10 * 2 + 4 makes the 24 controls
 * in the figure's name.
 */
const FIELDS = Array.from({ length: 10 }, (_, index) => `Field ${index}`)
const CHOICES = ['Precision', 'Unit', 'Layer', 'Template']

/** About as full as the fullest dialogs of the application. */
function SampleDialog() {
  return (
    <Dialog.Root>
      <Dialog.Button>Open</Dialog.Button>
      <Dialog.Content size="md" aria-describedby={undefined}>
        <Dialog.Title>Settings</Dialog.Title>
        <FormRoot>
          {FIELDS.map((name) => (
            <div key={name}>
              <Input outline ghost aria-label={name} />
              <Button primary plain>
                {name}
              </Button>
            </div>
          ))}
          {CHOICES.map((name) => (
            <Select.Root key={name}>
              <Select.TriggerButton aria-label={name} placeholder="Choose" />
            </Select.Root>
          ))}
        </FormRoot>
      </Dialog.Content>
    </Dialog.Root>
  )
}

/** From the click until the dialog is laid out, the best of some openings. */
async function openingTime(): Promise<number> {
  const root = createRoot(document.body.appendChild(document.createElement('div')))
  // Without flushSync the button might not exist yet when the loop looks for it.
  flushSync(() =>
    root.render(
      <ThemeStyleProvider.Root>
        <SampleDialog />
      </ThemeStyleProvider.Root>,
    ),
  )
  let best = Number.POSITIVE_INFINITY
  for (let run = 0; run < 5; run++) {
    const start = performance.now()
    // Takes the first button of the document, which has to be the one that opens the dialog. The
    // update is rendered before flushSync returns.
    flushSync(() => document.querySelector('button')?.click())
    // Asking for the height makes the browser lay the dialog out within the measured time. A
    // dialog that is missing or has no height stops the figure.
    if (!document.querySelector('[role=dialog]')?.getBoundingClientRect().height) throw new Error('No dialog')
    best = Math.min(best, performance.now() - start)
    document
      .querySelector('[role=dialog]')
      ?.dispatchEvent(new KeyboardEvent('keydown', { key: 'Escape', bubbles: true }))
    // Gives the dialog time to close before the next click, outside the measured time.
    await new Promise((resolve) => setTimeout(resolve, 400))
  }
  root.unmount()
  return best
}

figure('a dialog with 24 controls opens', { unit: 'ms', limit: 50, measure: openingTime })
