export { networkMethods } from './methods'
export { NetworkDaemon, type NetworkPlaces } from './network-daemon'
