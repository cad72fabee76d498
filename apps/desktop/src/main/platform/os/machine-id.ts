import { readFile } from 'node:fs/promises'
import { type Command, runFirst } from './system-programs'

const COMMANDS: Partial<Record<NodeJS.Platform, Command>> = {
  darwin: ['ioreg', '-rd1', '-c', 'IOPlatformExpertDevice'],
  win32: ['reg', 'query', 'HKLM\\SOFTWARE\\Microsoft\\Cryptography', '/v', 'MachineGuid'],
}

/** A UUID, as macOS and Windows print it among other words. */
const UUID = /\b[\dA-F]{8}(?:-[\dA-F]{4}){3}-[\dA-F]{12}\b/i

/** The operating system's own id of this machine, which no name or address changes; undefined where it has none. */
export const machineId = async (platform = process.platform): Promise<string | undefined> => {
  try {
    const command = COMMANDS[platform]
    if (command) return (await runFirst([command]))?.output.match(UUID)?.[0]
    // Until a new system has its id, the file is empty or says "uninitialized".
    return (await readFile('/etc/machine-id', 'utf8')).match(/^[\da-f]{32}$/m)?.[0]
  } catch {
    return undefined // The caller does without.
  }
}
