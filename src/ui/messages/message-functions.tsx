/*
 * Holds the messages that a plain text with placeholders can't express, as tables from a key to a
 * function of named values. `FUNCTION_MESSAGES` is the common part, and the two rich tables spread
 * it and add their own entries. `PROJECTS_MESSAGES` is different: it maps keys to finished
 * strings, laid over the editor's texts. The getters in `lookup.tsx` fetch an entry by its key,
 * and the caller then calls the function with one object. Some functions return a string and
 * others return elements, so a result typed `ReactNode` can't be used where an attribute needs
 * text.
 */
import type { ReactNode } from 'react'
import { pluralize } from '@/core/values/text'
import { EDITOR_MESSAGES } from './editor-messages'

/** Messages that choose their words by a count or set parts in bold. Each gets one object of named values. */
export const FUNCTION_MESSAGES = {
  'collaboration.presenterAlert.presentingInBook': ({
    name,
    bookKind,
    bookName,
  }: {
    /**
     * Put into a bold element as a child, so React escapes it and a name with angle brackets shows
     * as typed.
     */
    name: string
    /**
     * The longer sentence needs both the kind and the name of the book. If either is null,
     * undefined or empty, the message ends after "is now presenting": a kind of 'folder' with a
     * `bookName` of null does not show the word "folder" at all.
     */
    bookKind?: string | null
    bookName?: string | null
  }): ReactNode =>
    bookKind && bookName ? (
      <>
        <b>{name}</b> is now presenting {bookKind} <b>{bookName}</b>
      </>
    ) : (
      <>
        <b>{name}</b> is now presenting
      </>
    ),
  'collaboration.presenterAlert.overflowCount': ({ count }: { count: number }) => `${count} more`,
  'collaboration.memberList.presenterAlertVisibility.sameBook': ({ kind }: { kind: string }) =>
    `Only on the same ${kind}`,
  'contextMenu.annotations.debug.loggedToConsole': ({ count }: { count: number }) =>
    `${count} annotations logged to console`,
  'contextMenu.annotations.debug.copiedToClipboard': ({ count }: { count: number }) =>
    `${count} annotations copied to clipboard`,
  'contextMenu.annotations.stamp.ungroupable': ({ count }: { count: number }) =>
    `The following ${pluralize('annotation', count)} cannot be grouped as a stamp`,
  'selectionMenu.selectedCount': ({ count }: { count: number }) =>
    `${count} ${pluralize('annotation', count)} selected`,
  'selectionMenu.layers': ({ count }: { count: number }) => `${count} layers`,
  'selectionMenu.authors': ({ count }: { count: number }) => `${count} authors`,
  'selectionMenu.dates': ({ count }: { count: number }) => `${count} dates`,
  'selectionMenu.link.goToPage': ({ page }: { page: number | string }) => `Go to page ${page}`,
  'selectionMenu.link.goToUrl': ({ url }: { url: string }) => `Go to ${url}`,
  'selectionMenu.selectedColors.change': ({ color }: { color: string }) => `Change ${color}`,
  'selectionMenu.numberField.increase': ({ label }: { label: string }) => `Increase ${label}`,
  'selectionMenu.numberField.decrease': ({ label }: { label: string }) => `Decrease ${label}`,
  'canvas.toolProp.thickness.preset': ({ position }: { position: number }) => `Thickness Picker Preset ${position}`,
}

/**
 * The common messages are spread first, so an entry below with the same key would replace the
 * common one for this table alone. In `movedSuccessfully` the number appears only above 1: a count
 * of 1 gives 'Moved document into "Home"' and a count of 3 gives 'Moved 3 documents into "Home"'.
 * `sameFolder` hands `pluralize` a whole second phrase, because the verb changes together with the
 * noun and an added ending would not do.
 */
export const APP_RICH_MESSAGES = {
  ...FUNCTION_MESSAGES,
  'tagFolders.notifications.movedSuccessfully': ({ count, intoFolder }: { count: number; intoFolder: string }) =>
    `Moved ${count > 1 ? `${count} ` : ''}${pluralize('document', count)} into "${intoFolder}"`,
  'tagFolders.notifications.sameFolder': ({ count, intoFolder }: { count: number; intoFolder: string }) =>
    `${pluralize('This document is', count, 'These documents are')} already in "${intoFolder}"`,
  'tagFolders.notifications.deletedSuccessfully': ({ folderName }: { folderName: string }) =>
    `"${folderName}" deleted.`,
}

// The sibling product shares the document screen. Below are its own texts, which this application never shows.

export const PROJECTS_RICH_MESSAGES = {
  ...FUNCTION_MESSAGES,
  'drawings.activeUsers.tooltip': ({ users }: { users: string }) => `Active users: ${users}`,
  'warning.irreversibleAction': (): ReactNode => (
    <>
      <b>Warning:</b> This action <b>cannot</b> be undone
    </>
  ),
  'organization.adminAnnotationDelete.confirmDescription': ({ count }: { count: number }): ReactNode => (
    <div>
      Are you sure you want to delete{' '}
      <b>
        {count} {pluralize('markup', count)}
      </b>{' '}
      created by {count > 1 ? 'other users? They ' : 'another user? This '}will be <b>permanently</b> deleted and cannot
      be restored.
    </div>
  ),
}

/**
 * The editor's texts come first, so a key repeated below takes the wording given here. Spreading
 * also makes them own properties of this object, which matters because `getTranslation` accepts
 * own keys only. `getProjectsTranslation` returns an entry just as it is written: nothing fills in
 * placeholders or turns line breaks into elements on that path. An entry must not be empty either,
 * since an empty text is reported like a missing key.
 */
export const PROJECTS_MESSAGES = {
  ...EDITOR_MESSAGES,
  drawing: 'drawing',
  document: 'document',
  'organization.adminAnnotationDelete.fieldLabel': 'Who can delete markup belonging to other users?',
  'organization.adminAnnotationDelete.orgAdmins': 'Organization Admins only',
  'organization.adminAnnotationDelete.workpaceAndOrgAdmins': 'Workspace & Organization Admins only',
  'organization.adminAnnotationDelete.confirmTitle': "Delete other user's markup?",
  'invitations.acceptingSharedLink': 'Accepting shared link...',
  'invitations.message.trigger': 'Add a personal message...',
  'invitations.project.title': 'Invite new project members',
  'invitations.project.inviteListPlaceholder':
    'Invite members to your project for full access to real-time collaboration, markups and issue tracking, keeping everyone aligned',
  'invitations.workspace.title': 'Invite new workspace members',
  'invitations.workspace.inviteListPlaceholder':
    'Inviting more members to the workspace will enhance collaboration on public projects and simplify access control management.',
  'invitations.emailPlaceholder': 'Enter one or more email addresses here...',
  'invitations.emailWithInvitablesPlaceholder': 'Begin typing to search or enter a new email...',
  'invitations.workspaceInvitable': 'In this workspace',
  'invitations.externalInvitable': 'External to your organization',
  'invitations.organizationInvitable': 'In your organization',
  'invitations.organization.title': 'Invite new users to organization',
  'invitations.organization.inviteListPlaceholder':
    'Unlock the full potential of your team by inviting more users to your account.',
  'selectLibraryAsset.tooltip': "Link an existing photo from the Project's photo library",
  'uploadAsset.tooltip': 'Upload or capture photo from your device',
  'canvas.annotationsHistory.panel.title': 'Markup List',
  'scenes.sidebar.tree.title': 'Scene Tree',
  'scenes.sidebar.captures.title': 'Captures',
  'collaboration.memberList.addContributor': 'Add contributor',
  'drawings.filter.taskListItems': 'Task List Items',
  'drawings.filter.withOpenTaskListItems': 'With open Task List items',
  'drawings.filter.withoutOpenTaskListItems': 'Without open Task List items',
}

/**
 * Derived from the table, so a new entry above can be asked for without a second list to keep in
 * step. The editor's keys belong to it too.
 */
export type ProjectsMessageKey = keyof typeof PROJECTS_MESSAGES
