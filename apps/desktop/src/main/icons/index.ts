import type { TrayImages } from '../platform'
import icon from './icon.png'
import traySmall from './tray-16.png'
import trayLarge from './tray-32.png'
import templateSmall from './tray-template-16.png'
import templateLarge from './tray-template-32.png'

export const applicationIcon = icon

export const trayIcon = (platform: NodeJS.Platform): TrayImages =>
  platform === 'darwin'
    ? { small: templateSmall, large: templateLarge, template: true }
    : { small: traySmall, large: trayLarge, template: false }
