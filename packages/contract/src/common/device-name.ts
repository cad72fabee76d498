const DEVICE = /^(con|prn|aux|nul|(com|lpt)[0-9¹²³])\s*(\.|$)/i

/** Whether Windows takes the file name for a device, whatever follows its first period. */
export const isDeviceName = (name: string): boolean => DEVICE.test(name)
