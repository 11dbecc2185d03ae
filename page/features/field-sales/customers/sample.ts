/// <reference types="vite/client" />
import sample from "../../../../resources/field-sales/sample-customers.csv?raw";

/** A roster of made-up companies, for a first look. */
export const SAMPLE_ACCOUNTS_CSV: string = sample;
