import {
  DEVICE_CREDENTIAL_REJECTION_HEADER,
  DEVICE_CREDENTIAL_REJECTION_VALUE,
} from '@zenqo/contracts/devices/device-token.ts'
import type { ServerTransportResponse } from './transport.ts'

/** Whether the server says that it refused the device credential itself. */
export const isCredentialRejected = ({ headers }: Pick<ServerTransportResponse, 'headers'>) =>
  headers[DEVICE_CREDENTIAL_REJECTION_HEADER.toLowerCase()] === DEVICE_CREDENTIAL_REJECTION_VALUE
