// The entry of the worker that outlines ink, so that drawing never waits for polygons.

import { serveWorkerRpc } from '@/core/messaging/worker-rpc'
import { INK_OUTLINE_METHODS, OUTLINE_SERVICE_NAME } from './outline-service'

serveWorkerRpc(INK_OUTLINE_METHODS, OUTLINE_SERVICE_NAME)
