import "fake-indexeddb/auto";
import { configure } from "@testing-library/react";

// What a test waits for comes at once on a quiet machine, and still comes on a busy one.
configure({ asyncUtilTimeout: 5000 });
