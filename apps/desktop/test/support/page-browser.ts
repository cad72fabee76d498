import { chromium } from 'playwright-core'
import { findBrowser } from '../../../../scripts/find-browser.mjs'
import { UNUSED_FEATURES } from '../../src/main/platform/chromium/browser-process'

/** Features that Playwright disables by default. Our flag replaces Playwright's, so it must repeat them. */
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
  // Prevents a spare process for the next page, which most tests never open.
  '--renderer-process-limit=1',
]

/** The browser of this PC for single pages, without the application. */
export const launchBrowser = () =>
  chromium.launch({ executablePath: findBrowser(), chromiumSandbox: false, args: FLAGS })
