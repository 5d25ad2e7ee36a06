import { type ReactNode, useState } from 'react'
import { copyToClipboard } from '@/core/files/clipboard'
import { ContextMenu } from '@/ui/kit/menu'

/** Copies the text of a cell, for those that have `data-copy-text`. */
export function CopyMenu({ children }: { readonly children: ReactNode }) {
  const [copied, setCopied] = useState('')
  return (
    <ContextMenu.Root>
      <ContextMenu.Trigger
        asChild
        onContextMenu={(event) => {
          const cell = (event.target as Element).closest('[data-copy-text]')
          const text = cell?.getAttribute('data-copy-text')
          if (text) setCopied(text)
          else event.preventDefault()
        }}
      >
        {children}
      </ContextMenu.Trigger>
      <ContextMenu.Content>
        <ContextMenu.Item onSelect={() => void copyToClipboard(copied)}>Copy</ContextMenu.Item>
      </ContextMenu.Content>
    </ContextMenu.Root>
  )
}
