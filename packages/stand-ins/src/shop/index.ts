export { browserCall, refOf } from './browser-calls'
export { SHOP_KEY, SHOP_LOGIN, type Shop, startShop } from './shop-server'
