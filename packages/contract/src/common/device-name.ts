const DEVICE = /^(con|prn|aux|nul|(com|lpt)[0-9¹²³])\s*(\.|$)/i

/** Whether Windows reserves the file name for a device such as "CON". The extension does not matter. */
export const isDeviceName = (name: string): boolean => DEVICE.test(name)
