import { readFile } from 'node:fs/promises'
import { type Command, runFirst } from './system-programs'

const COMMANDS: Partial<Record<NodeJS.Platform, Command>> = {
  darwin: ['ioreg', '-rd1', '-c', 'IOPlatformExpertDevice'],
  win32: ['reg', 'query', 'HKLM\\SOFTWARE\\Microsoft\\Cryptography', '/v', 'MachineGuid'],
}

/** The machine's UUID in the output of these commands. */
const UUID = /\b[\dA-F]{8}(?:-[\dA-F]{4}){3}-[\dA-F]{12}\b/i

/**
 * The operating system's id of this machine, which survives a change of its name or address; undefined if there is
 * none.
 */
export const machineId = async (platform = process.platform): Promise<string | undefined> => {
  try {
    const command = COMMANDS[platform]
    if (command) return (await runFirst([command]))?.output.match(UUID)?.[0]
    // On a new system the file is empty or says "uninitialized" until the id is created.
    return (await readFile('/etc/machine-id', 'utf8')).match(/^[\da-f]{32}$/m)?.[0]
  } catch {
    return undefined // callers accept a missing id
  }
}
