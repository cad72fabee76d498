export { type DownloadTexts, fetchCommit, fetchFile, fetchListing, type Tries } from './download'
export { fileUrl, listingUrl, repoPage } from './hub'
export { hasPinnedHash as matches, type Pin } from './pin'
