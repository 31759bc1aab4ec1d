/*
 * Checks that a page path which climbs out of its folder gets a 404.
 */
import { writeFileSync } from 'node:fs';
import { basename, join } from 'node:path';
import { expect, test } from 'vitest';
import { dataFolder } from '../data-folder.ts';
import { createPhones } from './phone.ts';

test('whoever reaches the phone’s pages reads no other file of this computer', async () => {
  const folder = dataFolder();
  writeFileSync(join(folder, 'secret.txt'), 'secret');
  const phones = createPhones(folder, () => {});
  // Encoded slashes keep the step up in the path; a plain `../` would be resolved before routing.
  const path = encodeURIComponent(`../${basename(folder)}/secret.txt`);
  expect((await phones.request(`/mine/pages/${path}`)).status).toBe(404);
});
