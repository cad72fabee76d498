/*
 * Joins the parts of all subsystems into one ordered list and derives the list of scenes from it.
 * `main.ts` walks the parts in this order to start them, seed their data and start their programs.
 * The order matters: when two parts return the same environment variable, the later one wins, and
 * when a message matches several prompts of the same kind, the earlier scene answers.
 */
import type { DemoPart } from './demo-part'
import { automations } from './parts/automations'
import { browser } from './parts/browser'
import { businessCards } from './parts/business-cards'
import { canvas } from './parts/canvas'
import { checks } from './parts/checks'
import { cloud } from './parts/cloud'
import { conversations } from './parts/conversations'
import { coordinator } from './parts/coordinator'
import { desktop } from './parts/desktop'
import { devices } from './parts/devices'
import { documents } from './parts/documents'
import { films } from './parts/films'
import { githubTeam } from './parts/github-team'
import { google } from './parts/google'
import { imageProviders } from './parts/image-providers'
import { localImages } from './parts/local-images'
import { mailAutopilot } from './parts/mail-autopilot'
import { meetings } from './parts/meetings'
import { mods } from './parts/mods'
import { network } from './parts/network'
import { programs } from './parts/programs'
import { roomAi } from './parts/room-ai'
import { rooms } from './parts/rooms'
import { sheets } from './parts/sheets'
import { slides } from './parts/slides'
import { stories } from './parts/stories'
import { tax } from './parts/tax'
import { terminal } from './parts/terminal'
import { vault } from './parts/vault'

/** Add a subsystem to the demo here. */
export const DEMO_PARTS: readonly DemoPart[] = [
  programs,
  githubTeam,
  conversations,
  vault,
  terminal,
  mods,
  browser,
  desktop,
  automations,
  checks,
  tax,
  businessCards,
  google,
  mailAutopilot,
  cloud,
  devices,
  rooms,
  coordinator,
  network,
  roomAi,
  documents,
  canvas,
  slides,
  sheets,
  meetings,
  imageProviders,
  stories,
  films,
  localImages,
]

/**
 * A scene's position plus one is the number that `main.ts` prints and that `demoScript` accepts,
 * so inserting a part renumbers the scenes after it.
 */
export const SCENES = DEMO_PARTS.flatMap(({ scenes = [] }) => scenes)

export { BAKERY_BOARD, BAKERY_SCREENS } from './parts/canvas-samples'
