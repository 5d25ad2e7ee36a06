/*
 * Shows a button that opens a two-part dialog for sharing a document: a preview on the left, and
 * people, role and link on the right. The list of people is the one piece of state kept here, and
 * each chip's button takes its person out of it. The mode is handed both to the dialog and to the
 * role list inside it, because each renders its content outside the page's themed root and can't
 * inherit the theme from there.
 */
import { useState } from 'react'
import { ICON_DEFINITIONS } from '@/ui/icons/icon-definitions'
import { QlIcon } from '@/ui/icons/ql-icon'
import { Button } from '@/ui/kit/button/button'
import { Dialog } from '@/ui/kit/dialog/dialog'
import { Select } from '@/ui/kit/select/select'
import type { ShowcaseMode } from '../section'

/**
 * The mode has to reach every popup part separately; a list added to this dialog needs it too, or
 * it may not match the theme around it.
 */
export function InviteDialog({ mode }: { mode: ShowcaseMode }) {
  // The name serves as React key and as identity, so names must be unique: removing one filters
  // out every equal entry. Removing the first of the two leaves ['Tove Aas'], and removing that
  // one too leaves just the input in the field. The state sits above Dialog.Root, so removals
  // outlast closing the dialog for as long as this component stays mounted.
  const [people, setPeople] = useState(['Jonas Weber', 'Tove Aas'])
  // The footer's negative margins cancel the right part's side padding (6, or 10 from the sm width
  // up), so that its top border runs from edge to edge. Changing that padding means changing these
  // margins as well.
  return (
    <Dialog.Root>
      <Dialog.Trigger asChild>
        <Button cta plain pill cloud size="sm">
          Share with others
        </Button>
      </Dialog.Trigger>
      <Dialog.SplitContent mode={mode} aria-describedby={undefined} className="h-[512px] w-[900px]">
        <Dialog.ContentLeft collapse="collapseLeft" className="w-75 items-center justify-center gap-4">
          <div className="grid h-28 w-40 place-items-center rounded-sm bg-white shadow-md">
            <QlIcon icon={ICON_DEFINITIONS.document} width={40} className="text-grey-300" />
          </div>
          <p className="font-semibold">A-102 Level 2 plan</p>
        </Dialog.ContentLeft>
        <Dialog.ContentRight collapse="collapseLeft" color="primary" className="px-6 sm:px-10">
          <Dialog.Close size="lg" className="absolute top-2 right-2" />
          <div className="my-auto">
            <Dialog.Title className="text-3xl">Invite to collaborate</Dialog.Title>
            <p className="text-fore-200 mt-1 mb-5">Type an email address and press enter to add another</p>
            <div className="flex gap-2 max-sm:flex-col">
              <div className="field border-fore-400 flex min-h-11 flex-1 flex-wrap items-center gap-1.5 rounded-md border px-2 py-1.5">
                {people.map((name) => (
                  <span
                    key={name}
                    className="flex h-7 items-center gap-1.5 rounded-full bg-grey-700 pr-1.5 pl-3 text-xs font-semibold text-white"
                  >
                    {name}
                    <button
                      type="button"
                      aria-label={`Remove ${name}`}
                      onClick={() => setPeople(people.filter((other) => other !== name))}
                    >
                      <QlIcon icon={ICON_DEFINITIONS.close} width={12} />
                    </button>
                  </span>
                ))}
                <input aria-label="Email address" className="min-w-12 flex-1 outline-none" />
              </div>
              <Select.Root defaultValue="Collaborator">
                <Select.TriggerButton aria-label="Role" outline ghost size="md" className="h-11 w-36" />
                <Select.Content mode={mode}>
                  <Select.Item value="Collaborator">Collaborator</Select.Item>
                  <Select.Item value="Viewer">Viewer</Select.Item>
                </Select.Content>
              </Select.Root>
            </div>
            <Button cta plain pill primary size="sm" className="mt-4">
              Send Invite
            </Button>
          </div>
          <footer className="border-fore-500 -mx-6 flex items-center justify-between border-t py-3.5 pr-6 pl-6 text-sm sm:-mx-10 sm:pl-10">
            <span className="text-fore-200">Anyone can access this link</span>
            <Button plain tertiary size="sm" className="text-sm font-semibold">
              <QlIcon icon={ICON_DEFINITIONS.androidShare} />
              Copy link
            </Button>
          </footer>
        </Dialog.ContentRight>
      </Dialog.SplitContent>
    </Dialog.Root>
  )
}
