export { DOWNLOAD_PAGE } from './download-page'
export { UPDATE_COPY } from './texts'
export { UpdateBanner } from './update-banner'
export { useUpdateStatus } from './use-update-status'
