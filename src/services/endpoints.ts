import { defineRoute, NULL_ROUTE } from '@/core/navigation/routes'
import { getPdfConfig } from '@/core/platform/environment'

const { apiUrl, identityApiUrl, accountsApiUrl, identityServerUrl } = getPdfConfig()
const secondVersion = (address: string) => address.replace('/v1', '/v2')

// All addresses of the services, also those that no screen asks for. Each starts with that of its service, which the
// environment names.
export const apiRoot = defineRoute(apiUrl, undefined, true)
export const apiV2Root = defineRoute(secondVersion(apiUrl), undefined, true)
export const identityApiRoot = defineRoute(identityApiUrl, undefined, true)
export const identityApiV2Root = defineRoute(secondVersion(identityApiUrl), undefined, true)
export const accountsApiRoot = defineRoute(accountsApiUrl, undefined, true)
const drivesRoot = defineRoute(
  identityServerUrl && `${identityServerUrl}/identity/external-authorization`,
  undefined,
  true,
)

export const annotationsBulkPath = defineRoute('documents/:documentId/data/annotations/fetch-batch', apiRoot)
export const annotationsStatisticsPath = defineRoute('documents/:documentId/annotation-statistics', apiRoot)
export const blockUserPath = defineRoute('users/me/block', apiRoot)
export const bookmarksPath = defineRoute('documents/:documentId/data/bookmarks', apiRoot)
export const calibrationsPath = defineRoute('documents/:documentId/data/calibrations', apiRoot)
export const calibrationPath = defineRoute('documents/:documentId/data/:pageId/calibration', apiRoot)
export const clientGroupNotificationsPath = defineRoute('client-group-hub', apiRoot)
export const deletedDocumentsEmptyPath = defineRoute('documents/deleted/empty', apiRoot)
export const deletedDocumentsPath = defineRoute('documents/deleted', apiRoot)
export const documentAccessApprovePath = defineRoute('documents/access/approve/:token', apiRoot)
export const documentAccessRejectPath = defineRoute('documents/access/reject/:token', apiRoot)
export const documentAccessRequestPath = defineRoute('documents/access/:documentId', apiRoot)
export const documentAnonymousAccessPath = defineRoute('documents/links/:token/anonymous', apiRoot)
export const documentConversionPath = defineRoute('documents/convert', apiRoot)
export const documentExportPath = defineRoute('documents/:documentId/export', apiRoot)
export const documentInviteDetailsPath = defineRoute('documents/invitationdetails/:token', apiRoot)
export const documentInvitesAcceptPath = defineRoute('documents/consumeinvitation/:token', apiRoot)
export const documentInvitesPath = defineRoute('documents/:documentId/invites', apiRoot)
export const documentLayerPath = defineRoute('documents/:documentId/layers/:layerId', apiRoot)
export const documentLayersPath = defineRoute('documents/:documentId/layers', apiRoot)
export const documentLinkConsumePath = defineRoute('documents/links/:token', apiRoot)
export const documentLinkDetailsPath = defineRoute('documents/links/:token/details', apiRoot)
export const documentLinkPath = documentLinkConsumePath
export const documentLinksPath = defineRoute('documents/:documentId/links', apiRoot)
export const documentLinksRolePath = defineRoute('documents/:documentId/links/:role', apiRoot)
export const documentMigratePath = defineRoute('documents/:documentId/migrate', apiRoot)
export const documentPagePath = defineRoute('documents/:documentId/pages', apiRoot)
export const documentPath = defineRoute('documents/:documentId', apiRoot)
export const documentPermanentPath = defineRoute('documents/:documentId/permanent', apiRoot)
export const documentPublicConversionPath = defineRoute('documents/convert/public', apiRoot)
export const documentRecentPath = defineRoute('documents/recent/:documentId', apiRoot)
export const documentRestorePath = defineRoute('documents/:documentId/restore', apiRoot)
export const documentTagPath = defineRoute('documents/:documentId/tags', apiRoot)
export const documentTemplatePath = defineRoute('documents/templates/:id', apiRoot)
export const documentTemplatesPath = defineRoute('documents/templates', apiRoot)
export const documentThumbnailsPath = defineRoute('documents/:documentId/thumbnails', apiRoot)
export const documentUriPath = defineRoute('documents/:documentId/uri', apiRoot)
export const documentUserPath = defineRoute('documents/:documentId/users/:userId', apiRoot)
export const documentUsersPath = defineRoute('documents/:documentId/users', apiRoot)
export const documentsPath = defineRoute('documents', apiRoot)
export const startsPath = defineRoute('starts', apiRoot)
export const documentsV2Path = defineRoute('documents', apiV2Root)
export const driveAccountDisconnectPath = defineRoute('tokens/:integration/:accountId/disconnect', drivesRoot)
export const driveAccountRemovePath = defineRoute('tokens/:integration/:accountId/remove', drivesRoot)
export const driveAccountsPath = defineRoute('tokens/:integration', drivesRoot)
export const driveCodePath = defineRoute('code/:integration', drivesRoot)
export const feedbackPath = defineRoute('feedback', apiRoot)
export const favoriteToolbarPath = defineRoute('users/me/toolbars/:toolbarId', apiRoot)
export const favoriteToolbarToolsPath = defineRoute('users/me/toolbars/:toolbarId/tools', apiRoot)
export const favoriteToolbarsPath = defineRoute('users/me/toolbars', apiRoot)
export const markupLibraryPath = defineRoute('markupLibrary', apiRoot)
export const notificationsPath = defineRoute('notification-hub', apiRoot)
export const organizationExistingPath = defineRoute('organizations/:organizationId', accountsApiRoot)
export const organizationInvitationAcceptPath = defineRoute('organizations/invites/:inviteId/accept', accountsApiRoot)
export const organizationInvitationPath = defineRoute('organizations/invites/:inviteId', accountsApiRoot)
export const organizationInvitationPeekPath = defineRoute('organizations/invites/:inviteId/peek', accountsApiRoot)
export const organizationInvitationsPath = defineRoute('organizations/invites', accountsApiRoot)
export const organizationListMyPath = defineRoute('organizations/list/my', accountsApiRoot)
export const organizationMemberInfoPath = defineRoute('organizations/:organizationId/members/info', accountsApiRoot)
export const organizationMemberInvitePath = defineRoute('organizations/:organizationId/members/invite', accountsApiRoot)
export const organizationMemberInvitePathWithId = defineRoute(
  'organizations/:organizationId/members/invite/:inviteId',
  accountsApiRoot,
)
export const organizationMemberInvitesPath = defineRoute(
  'organizations/:organizationId/members/invites',
  accountsApiRoot,
)
export const organizationMemberLicensePath = defineRoute(
  'organizations/:organizationId/members/:memberId/license',
  accountsApiRoot,
)
export const organizationMemberRolePath = defineRoute(
  'organizations/:organizationId/members/:memberId/role',
  accountsApiRoot,
)
export const organizationMembersPath = defineRoute('organizations/:organizationId/members', accountsApiRoot)
export const organizationPath = defineRoute('organizations/my', accountsApiRoot)
export const organizationProjectsPath = defineRoute('organizations/projects', accountsApiRoot)
export const organizationSSOInvitationAcceptPath = defineRoute(
  'organizations/invites/:inviteId/accept/federated',
  accountsApiRoot,
)
export const organizationUserPath = defineRoute('organizations/users/:userId', accountsApiRoot)
export const organizationUserRolePath = defineRoute('organizations/users/:userId/role', accountsApiRoot)
export const organizationUsersPath = defineRoute('organizations/users', accountsApiRoot)
export const organizationsInvitationPath = organizationInvitationPath
export const organizationsPath = defineRoute('organizations', accountsApiRoot)
export const organizationsSamlConfigurationPath = defineRoute('organizations/configuration/saml', accountsApiRoot)
export const pageAnnotationsBatchPath = defineRoute(
  'documents/:documentId/data/:pageId/annotations/fetch-batch',
  apiRoot,
)
export const pageAnnotationsHashPath = defineRoute(
  'documents/:documentId/data/:pageId/annotations/:clientHash',
  apiRoot,
)
export const pageAnnotationsIndexPath = defineRoute('documents/:documentId/data/:pageId/annotations', apiRoot)
export const pageAnnotationsPath = pageAnnotationsIndexPath
export const pageAnnotationsWSPath = defineRoute('documents/:documentId/data/:pageId/annotations/socket', apiRoot)
export const postAnnotationsBulkPath = defineRoute('documents/:documentId/data/bulk-annotations', apiV2Root)
export const postPageAnnotationsPath = pageAnnotationsIndexPath
export const profileConfirmRecoveryEmail = defineRoute('profile/resend-secondary-email-confirmation', identityApiV2Root)
export const profilePath = defineRoute('profile', identityApiRoot)
export const profileV2Path = defineRoute('profile', identityApiV2Root)
export const projectOwnerUpdatePath = NULL_ROUTE
export const projectRemoveUserPath = NULL_ROUTE
export const projectUpdateUserPath = NULL_ROUTE
export const projectUserReferencesPath = NULL_ROUTE
export const projectUsersPath = NULL_ROUTE
export const projectWorkspacePath = NULL_ROUTE
export const projectsPath = NULL_ROUTE
export const resourcePath = defineRoute('resources/:resourceId', apiRoot)
export const signaturePath = defineRoute('users/me/signatures/:signatureId', apiRoot)
export const signaturesPath = defineRoute('users/me/signatures', apiRoot)
export const stampPath = defineRoute('users/me/stamps/:stampId', apiRoot)
export const stampsPath = defineRoute('users/me/stamps', apiRoot)
export const unblockUserPath = defineRoute('users/me/unblock', apiRoot)
export const userAvatarPath = defineRoute('users/me/avatar', apiRoot)
export const userClaimAnonymousPath = defineRoute('users/me/claim-anonymous', apiRoot)
export const userMarkupLibraryElementPath = defineRoute('markupLibrary/element/:id', apiRoot)
export const userMarkupLibraryElementsPath = defineRoute('markupLibrary/elements', apiRoot)
export const userMarkupLibraryIdsPath = defineRoute('markupLibrary/ids', apiRoot)
export const userPath = defineRoute('users/me', apiRoot)
export const userDeletedPath = defineRoute('users/:userId/deleted', apiRoot)
export const userRequestAnonymousAccessPath = defineRoute('token/anonymous', identityApiRoot)
export const userSettingsPath = defineRoute('users/me/settings', apiRoot)
export const userStatisticsPath = defineRoute('users/me/statistics', apiRoot)
export const workspacePath = NULL_ROUTE
