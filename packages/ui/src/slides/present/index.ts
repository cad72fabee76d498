export { SlidePresent, type SlidePresentProps } from './slide-present'
