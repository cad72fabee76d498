import { chromium } from 'playwright-core'
import { findBrowser } from '../../../../scripts/find-browser.mjs'
import { UNUSED_FEATURES } from '../../src/main/platform/chromium/browser-process'

/** What the library leaves out itself. Our list takes the place of its own. */
const LIBRARY_FEATURES = [
  'AvoidUnnecessaryBeforeUnloadCheckSync',
  'DestroyProfileOnBrowserClose',
  'HttpsUpgrades',
  'HttpsFirstBalancedModeAutoEnable',
  'LensOverlay',
  'MediaRouter',
  'PaintHolding',
  'SuppressFullscreenFromUnfocusedView',
  'ThirdPartyStoragePartitioning',
  'AvoidCorsURLLoaderRestartOnRedirect',
  'OptimizationHints',
  'NetworkTimeServiceQuerying',
]

const FLAGS = [
  `--disable-features=${[...UNUSED_FEATURES, ...LIBRARY_FEATURES]}`,
  // No process is started in advance for a next page, which most tests never open.
  '--renderer-process-limit=1',
]

/** The browser of this PC for single pages, without the application. */
export const launchBrowser = () =>
  chromium.launch({ executablePath: findBrowser(), chromiumSandbox: false, args: FLAGS })
