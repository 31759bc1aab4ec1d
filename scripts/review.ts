/*
 * Opens the database and prints what review answers to the command's words.
 */
import { openDatabase } from '../host/cloud/database.ts';
import { review } from '../host/cloud/review.ts';
import { dataFolder } from '../host/data-folder.ts';

console.log(await review(await openDatabase(dataFolder()), process.argv.slice(2)));
