export { type DownloadTexts, fetchFile, fetchListing, type Tries } from './download'
export { fileUrl, listingUrl } from './hub'
export { matches, type Pin } from './pin'
