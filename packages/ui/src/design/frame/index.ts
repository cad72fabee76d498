export { DesignFrameView, type DesignFrameViewProps } from './design-frame-view'
export { pageKey } from './page-key'
export { useOpenPage } from './use-open-page'
