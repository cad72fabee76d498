/*
 * Starts the application with this command's arguments once `prepare` is done.
 */
import { applicationScript, launch, prepare } from './launch.mjs'

await launch(applicationScript, process.argv.slice(2), prepare)
