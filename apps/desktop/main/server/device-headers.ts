import { API_ORIGIN } from '@zenqo/contracts/deployment.ts'

/** Sign a call with JSON to the product server as this device. */
export const deviceHeaders = (token: string, origin = API_ORIGIN) => ({
  Authorization: `DeviceToken ${token}`,
  'Content-Type': 'application/json',
  Origin: origin,
})
