import { lazyComponent } from '../kit'

export const mapScreen = lazyComponent(async () => (await import('./map-screen')).MapScreen)
