import { serve } from '@hono/node-server';
import { createCloud } from '../host/cloud/cloud.ts';
import { openDatabase } from '../host/cloud/database.ts';
import { dataFolder } from '../host/data-folder.ts';

/** The cloud by itself, for apps that are installed on phones. */
const { fetch } = createCloud(await openDatabase(dataFolder()));
serve({ fetch, port: Number(process.env.PORT ?? 5380) }, ({ port }) => {
  console.log(`The cloud listens on port ${port}`);
});
