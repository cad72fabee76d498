export { type DownloadTexts, fetchCommit, fetchFile, fetchListing, type HubRequestOptions } from './download'
export { fileUrl, listingUrl, repoPage } from './hub'
export { hasPinnedHash, type Pin } from './pin'
